/** Renders the text of an AI's answer, whose headings and emphasis are marked with asterisks. */
import { html, type TemplateResult } from 'lit-html'
import { markedParts } from '../../../domain/emphasis.ts'

export const markedText = (text: string): (string | TemplateResult)[] =>
  markedParts(text).map((part) => (part.isBold ? html`<b>${part.text}</b>` : part.text))
