/** A line of a list that tells what happened and offers what to do with it: a receipt, a payment, a request. */
import { html, nothing, type TemplateResult } from 'lit-html'

interface Entry {
  title: unknown
  /** Quiet, below the title: when, how. */
  note?: unknown
  /** One more quiet line, cut where it ends. */
  more?: unknown
  /** The number that it is about. */
  value?: unknown
  /** Quiet, below the number. */
  left?: unknown
  /** Of the number, where it wants a look; white unless given. */
  tone?: string
  /** A button or two. */
  actions?: unknown
  /** It counts no more: faded and struck through. */
  gone?: boolean
}

/** Stands in `<ul class="list">`. */
export const entry = ({ title, note, more, value, left, tone, actions, gone }: Entry): TemplateResult => html`
  <li class=${`entry ${gone ? 'gone' : ''}`}>
    <div class="text">
      <b>${title}</b>
      ${note ? html`<small>${note}</small>` : nothing}
      ${more ? html`<small class="clip">${more}</small>` : nothing}
    </div>
    ${
      value === undefined
        ? nothing
        : html`<div class="sum"><b class=${`num ${tone ? `tone ${tone}` : ''}`}>${value}</b>${left ? html`<small>${left}</small>` : nothing}</div>`
    }
    ${actions ? html`<div class="actions">${actions}</div>` : nothing}
  </li>`
