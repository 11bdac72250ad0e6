/** An exercise's demo video and instructions, as the trainee sees them. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { cueSteps } from '../../../domain/training/trainee-library.ts'
import './demo-video.css'

/** `broke` is called if the video can't be loaded, so that the caller can show something else. */
export const demoVideo = (address: string, label: string, broke: () => unknown): TemplateResult => html`
  <video
    class="demo-video" src=${address} aria-label=${label} .muted=${true} autoplay loop playsinline controls
    @loadedmetadata=${fit} @error=${broke}
  ></video>`

/** Passes the film's shape to the style, because coaches' own films have any. */
function fit({ currentTarget }: Event): void {
  const { style, videoWidth, videoHeight } = currentTarget as HTMLVideoElement
  if (videoHeight) style.setProperty('--ratio', `${videoWidth / videoHeight}`)
}

/** Stops the video and its download. Call it when the window closes, because the element stays for a moment longer. */
export function stopDemoVideo(): void {
  const video = document.querySelector<HTMLVideoElement>('.demo-video')
  video?.pause()
  video?.removeAttribute('src')
  video?.load()
}

/** The instructions as numbered steps. Some are written entirely in English, so their direction is set here. */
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
