/** Lays out a page that holds a single card, such as a question or a notice, outside the coach's and trainees' screens. */
import { html, type TemplateResult } from 'lit-html'
import './gate.css'

/** `emblem` is an emoji that fits the page. */
export const gate = (title: unknown, content: unknown, emblem: string): TemplateResult => html`
  <main class="gate">
    <section class="card">
      <header>
        <div class="brand-tile">${emblem}</div>
        <h1>${title}</h1>
      </header>
      ${content}
    </section>
  </main>`
