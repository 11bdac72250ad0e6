/** An exercise's demo film and how the exercise is done, as whoever trains by it sees them. */
import { html, nothing, type TemplateResult } from 'lit-html'
import './demo-film.css'

/** `broke` hears of a film that did not load; something else can then stand in its place. */
export const demoFilm = (address: string, label: string, broke: () => unknown): TemplateResult => html`
  <video
    class="demo-film" src=${address} aria-label=${label} .muted=${true} autoplay loop playsinline controls
    @error=${broke}
  ></video>`

export const cuesView = (cues: string | null | undefined): TemplateResult | typeof nothing =>
  cues
    ? html`<section class="stack tight"><h3>📋 דגשי ביצוע</h3><p class="lines">${cues}</p></section>`
    : nothing
