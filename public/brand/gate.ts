/** Lays out a page that holds a single card, such as sign-in or a notice, outside the coach's and trainees' screens. */
import { html, type TemplateResult } from 'lit-html'
import { styleMap } from 'lit-html/directives/style-map.js'
import type { Brand } from './brand.ts'
import { markOf } from './mark.ts'
import './gate.css'

/** What the card's tile shows instead of the product's initials: a coach's icon or an emoji. */
interface Tile {
  brand?: Brand | null
  emblem?: string
}

export const gate = (title: unknown, content: unknown, { brand, emblem }: Tile = {}): TemplateResult => html`
  <main class="gate">
    <section class="card">
      <header>
        <div class="brand-tile branded" style=${styleMap({ '--accent': brand?.frame })}>${emblem ?? markOf(brand)}</div>
        <h1>${title}</h1>
      </header>
      ${content}
    </section>
  </main>`
