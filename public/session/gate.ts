/** The stage of a page that holds one card, for what stands before or beside the panels. */
import { html, type TemplateResult } from 'lit-html'
import { brandPicture, mark } from './mark.ts'
import './gate.css'

export const gate = (title: unknown, content: unknown, icon?: string | null): TemplateResult => html`
  <main class="gate">
    <section class="card">
      <header>
        <div class="brand-tile branded">${icon ? brandPicture(icon, true) : mark()}</div>
        <h1>${title}</h1>
      </header>
      ${content}
    </section>
  </main>`
