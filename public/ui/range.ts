/**
 * Renders ranges in Hebrew text, each in its own element. Otherwise their direction would depend on the dash and on the
 * text around them.
 */
import { html } from 'lit-html'

/** Numbers run from left to right, as in "4×8-12". Returns only the value if both ends are the same. */
export const range = (from: unknown, to: unknown): unknown =>
  from === to ? from : html`<bdi dir="ltr">${from}–${to}</bdi>`

/** Dates run from right to left, as the days in a calendar do. */
export const dateRange = (from: string, to: string, dash = ' – '): unknown =>
  html`<bdi dir="rtl">${from}${dash}${to}</bdi>`

const RANGE = /(?<![\d./])(\d+(?:,\d{3})*(?:[.,]\d+)?–\d+(?:,\d{3})*(?:[.,]\d+)?%?)(?!\.?\d|\/)/

/** Renders a text that may contain ranges of numbers. Its dates, such as "20/12–24/12" and "28.12.2026–3.1.2027", need no help. */
export const withRanges = (text: string): unknown[] =>
  text.split(RANGE).map((part, index) => (index % 2 ? html`<bdi dir="ltr">${part}</bdi>` : part))
