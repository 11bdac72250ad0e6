/**
 * Renders ranges of numbers and dates, which run from left to right as in "4×8-12". Without their own element, an en dash
 * in Hebrew text would turn "8–12" into "12–8".
 */
import { html } from 'lit-html'

/** Returns only the value if both ends are the same. Between dates, the dash has spaces around it. */
export const range = (from: unknown, to: unknown, dash = '–'): unknown =>
  from === to ? from : html`<bdi dir="ltr">${from}${dash}${to}</bdi>`

/** Renders a text that may contain ranges. */
export const withRanges = (text: string): unknown =>
  text
    .split(/(\d[\d./]*–\d[\d./]*%?)/)
    .map((part, index) => (index % 2 ? html`<bdi dir="ltr">${part}</bdi>` : part))
