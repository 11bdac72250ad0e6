/** The shop's public catalogue. Its order buttons open the chat bot, which takes the order. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Procedures } from '../../backend/client/client.ts'
import { sb } from '../backend.ts'
import { wordmark } from '../brand/wordmark.ts'
import { reading } from '../rows/reading.ts'
import { settings } from '../settings.ts'
import { draw, drawnBy } from '../ui/draw.ts'
import { empty } from '../ui/loading.ts'
import { inShekels } from '../ui/numbers.ts'
import './shop.css'

type Product = Procedures['shop_catalogue']['result'][number]

/**
 * The procedure takes no parameters, so the argument is ignored. Loading and viewing both pass the
 * same `visit` object.
 */
const catalogue = reading((_: object) => sb.rpc('shop_catalogue'))
const visit = {}

const shop = (): TemplateResult => html`
  <main class="page" id="shop-front">
    <header>${wordmark()}<h1>החנות</h1></header>
    ${catalogue.view(
      visit,
      'הקטלוג לא נטען',
      (products) =>
        products.length
          ? shelves(products)
          : empty({ icon: '🛍️', text: 'אין עכשיו מוצרים בחנות', more: 'כדאי לחזור בקרוב' }),
      6,
    )}
  </main>`

/**
 * A category that is null, empty or only spaces becomes '', the key of the shelf without a name.
 * Trimming puts "A " and "A" on one shelf.
 */
const shelfOf = ({ category }: Product): string => category?.trim() || ''

/** Groups products by category, in the order of each one's first product. Products without a category come last. */
function shelves(products: readonly Product[]): unknown {
  // A `Set` keeps the order of first appearance and the sort is stable, so the comparison only has
  // to move '' to the end: B, '', A, B gives B, A, ''.
  const names = [...new Set(products.map(shelfOf))].sort((one, other) => Number(!one) - Number(!other))
  // The shelf without a name gets a heading only if there are others; a catalogue with no
  // categories at all shows a plain list.
  return names.map(
    (name) => html`
      <section>
        ${name || names.length > 1 ? html`<h2>${name || 'עוד מוצרים'}</h2>` : nothing}
        <ul class="shelf">${products.filter((product) => shelfOf(product) === name).map(card)}</ul>
      </section>`,
  )
}

/**
 * Only a null price means "on request"; a price of 0 is shown as a number. A previous price of 0
 * or null is left out.
 */
const card = (product: Product): TemplateResult => html`
  <li class="card">
    <div class="picture">
      ${product.image_url ? html`<img src=${product.image_url} alt="" loading="lazy">` : '🛍️'}
      ${product.tag ? html`<span class="chip">${product.tag}</span>` : nothing}
    </div>
    <h3><bdi>${product.name}</bdi></h3>
    ${product.spec ? html`<small class="quiet">${product.spec}</small>` : nothing}
    ${product.description ? html`<p class="lines">${product.description}</p>` : nothing}
    <p class="price">
      ${product.price === null ? html`<b>המחיר בפנייה</b>` : html`<b class="num">${inShekels(product.price)}</b>`}
      ${product.was_price ? html`<s class="quiet"><span class="unseen">מחיר קודם: </span>${inShekels(product.was_price)}</s>` : nothing}
    </p>
    ${order(product)}
  </li>`

/**
 * Being out of stock is checked first, so that note appears even if no bot is set.
 */
function order({ id, name, in_stock }: Product): unknown {
  if (!in_stock) return html`<p class="quiet">אזל מהמלאי</p>`
  if (!settings.shopBot) return nothing
  // The bot gets the product through the `start` parameter: id 12 becomes `p12`.
  const bot = `https://t.me/${encodeURIComponent(settings.shopBot)}?start=p${id}`
  return html`<a class="button wide" href=${bot} aria-label=${`להזמנה: ${name}`}>להזמנה</a>`
}

// The load is not awaited, so drawing is set up while the answer is still on its way.
void catalogue.load(visit)
drawnBy(() => draw('page', shop()))
