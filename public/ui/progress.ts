/** Renders progress as a bar, or as a ring around a number. */
import { html, type TemplateResult } from 'lit-html'

interface Progress {
  /** Read by screen readers. */
  label: string
  value: number
  /** 100 by default. */
  max?: number
  /** good, warn, bad, cold or plum. The accent colour by default. */
  tone?: string
}

const percent = ({ value, max = 100 }: Progress) => Math.min(100, Math.max(0, (value / max) * 100 || 0))

export const bar = (progress: Progress): TemplateResult => html`
  <div
    class=${`bar ${progress.tone ?? ''}`} role="progressbar" aria-label=${progress.label}
    aria-valuemin="0" aria-valuemax=${progress.max ?? 100} aria-valuenow=${progress.value}
  ><i style=${`inline-size: ${percent(progress)}%`}></i></div>`

/** `middle` is the content of the ring: a number or an emoji. */
export const ring = (progress: Progress, middle: unknown, size = 72): TemplateResult => html`
  <div class=${`ring ${progress.tone ?? ''}`} role="img" aria-label=${progress.label} style=${`--size: ${size}px`}>
    <svg viewBox="0 0 40 40" aria-hidden="true">
      <circle cx="20" cy="20" r="17.5" pathLength="100" />
      <circle cx="20" cy="20" r="17.5" pathLength="100" class="part" stroke-dasharray=${`${percent(progress)} 100`} />
    </svg>
    <span class="num">${middle}</span>
  </div>`
