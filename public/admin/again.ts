/** Reads a list anew: others work on it too. */
import { html, type TemplateResult } from 'lit-html'
import { press } from '../ui/button.ts'

export const again = (load: () => unknown): TemplateResult =>
  html`<button class="button bare small" @click=${press(load)}>רענן</button>`
