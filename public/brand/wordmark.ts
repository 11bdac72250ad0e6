/** Shows the product's name as two words, the second in the brand's colours. */
import { html, type TemplateResult } from 'lit-html'
import './wordmark.css'

export const WORDS = ['ZORVANE', 'COACH'] as const

export const wordmark = (): TemplateResult =>
  html`<b class="wordmark" dir="ltr">${WORDS[0]} <span>${WORDS[1]}</span></b>`
