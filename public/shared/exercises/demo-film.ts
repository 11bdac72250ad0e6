/** An exercise's demo film and how the exercise is done, as whoever trains by it sees them. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { cueSteps } from '../../../domain/training/trainee-library.ts'
import './demo-film.css'

/** `broke` hears of a film that did not load; something else can then stand in its place. */
export const demoFilm = (address: string, label: string, broke: () => unknown): TemplateResult => html`
  <video
    class="demo-film" src=${address} aria-label=${label} .muted=${true} autoplay loop playsinline controls
    @error=${broke}
  ></video>`

/** When its window was closed, which takes a moment to go: the film ends at once, and is loaded no further. */
export function endFilm(): void {
  const film = document.querySelector<HTMLVideoElement>('.demo-film')
  film?.pause()
  film?.removeAttribute('src')
  film?.load()
}

/** Step by step. Some are in English throughout. */
export function cuesView(cues: string | null | undefined): TemplateResult | typeof nothing {
  const steps = cueSteps(cues ?? '')
  if (!steps.length) return nothing
  const dir = /[\u0590-\u05FF]/.test(cues!) ? 'rtl' : 'ltr'
  return html`
    <section class="stack tight">
      <h3>📋 דגשי ביצוע</h3>
      <ol class="cues" dir=${dir}>${steps.map((step) => html`<li>${step}</li>`)}</ol>
    </section>`
}
