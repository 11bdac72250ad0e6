/** A button that reloads a list, because other people change it too. */
import { html, type TemplateResult } from 'lit-html'
import { press } from '../ui/button.ts'

export const reloadButton = (load: () => unknown): TemplateResult =>
  html`<button class="button bare small" @click=${press(load)}>רענן</button>`
