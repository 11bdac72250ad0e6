/** The owner's shop: open orders first, then presenters and their commissions, and the catalogue. */
import { html, type TemplateResult } from 'lit-html'
import { fold } from '../../ui/fold.ts'
import { recordOf } from '../../ui/sections.ts'
import { wholePage } from '../people.ts'
import { commissions, commissionsCard } from './commissions.ts'
import { openOrders } from './open-orders.ts'
import { openOrdersCard, pastOrderLines } from './orders.ts'
import { presenters, presentersCard } from './presenters.ts'
import { editProduct, productList, products, productsGist } from './products.ts'
import './shop.css'

/** Each opening reloads the lists. */
const loadOnce = recordOf(
  (_opening: object) =>
    void Promise.all([openOrders, presenters, commissions, products].map((list) => list.load(wholePage))),
)

/**
 * Draws the whole screen from lists that other modules hold, so it can run again with the same
 * `opening` whenever something changes. The open orders and the past order lines get that object
 * too, while the other cards don't depend on it.
 */
export function shopView(opening: object): TemplateResult {
  // Runs on each draw, but `recordOf` acts only on an `opening` it hasn't met, so redraws don't
  // load the lists again. The loads aren't awaited: the page appears at once with what is already
  // known.
  loadOnce(opening)
  return html`
    <div class="stack" id="shop">
      ${openOrdersCard(opening)}
      ${presentersCard()}
      ${commissionsCard()}
      <div class="surface">
        ${fold({
          id: 'catalogue',
          icon: '🛍️',
          title: 'קטלוג',
          summary: productsGist(),
          tools: html`
            <a class="button bare small" href="/shop/" target="_blank">לעמוד החנות</a>
            <button class="button small" @click=${() => editProduct()}>+ מוצר</button>`,
          body: productList,
        })}
        ${pastOrderLines(opening)}
      </div>
    </div>`
}
