/** The stage of a page that holds one card, for what stands before or beside the panels. */
import { html, type TemplateResult } from 'lit-html'
import { styleMap } from 'lit-html/directives/style-map.js'
import type { Brand } from './brand.ts'
import { markOf } from './mark.ts'
import './gate.css'

/** What stands on the card's tile, unless it is the product's mark. */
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
