/** Renders a figure with its label. `tone` colours figures that need the coach's attention. */
import { html, type TemplateResult } from 'lit-html'

export const tile = (label: string, value: unknown, tone?: string): TemplateResult =>
  html`<div class="tile">${tileContent(label, value, tone)}</div>`

export const tileContent = (label: unknown, value: unknown, tone?: string): TemplateResult =>
  html`<b class=${`num ${tone ? `tone ${tone}` : ''}`}>${value}</b><span>${label}</span>`
