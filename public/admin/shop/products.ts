/** The catalogue: what the shop's page offers, what it costs, and what is still hidden. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../backend/client/client.ts'
import { counted } from '../../../domain/numbers.ts'
import { sb } from '../../backend.ts'
import { succeeded } from '../../rows/answers.ts'
import { storeRow } from '../../rows/latest.ts'
import { newRequestKey } from '../../rows/once.ts'
import { reading } from '../../rows/reading.ts'
import { settings } from '../../settings.ts'
import { shrinkPhoto } from '../../shared/photos/shrink-photo.ts'
import { ask } from '../../ui/ask.ts'
import { press } from '../../ui/button.ts'
import { chooseFiles } from '../../ui/choose-file.ts'
import { checkField, formEnd, moneyField, numberField, textArea, textField } from '../../ui/field.ts'
import { inShekels } from '../../ui/numbers.ts'
import { openSheet } from '../../ui/sheet.ts'
import { suggest } from '../../ui/suggest.ts'
import { toast } from '../../ui/toast.ts'
import { wholePage } from '../people.ts'
import { add, draftOf, mayLeave, refuse, save, type, valueIn } from './draft.ts'

type Product = Tables['shop_products']['row']

/** In the order of the shop's page. */
export const products = reading((_: typeof wholePage) =>
  sb.from('shop_products').select().order('sort_order').order('id'),
)

/**
 * Returns an empty text until the catalogue has loaded, so as not to claim that it has no
 * products. Hidden products are counted as well. With 12 rows of which 2 aren't in stock, the
 * count of 12 is followed by the 2 that are sold out; if all are in stock, nothing follows.
 */
export function productsGist(): string {
  const rows = products.of(wholePage)
  if (!rows) return ''
  const soldOut = rows.filter(({ in_stock }) => !in_stock).length
  return `${counted(rows.length, 'מוצר אחד', 'מוצרים')}${soldOut ? `, ${soldOut === 1 ? 'אחד אזל' : `${soldOut} אזלו`}` : ''}`
}

export const productList = (): unknown =>
  products.view(wholePage, 'הקטלוג לא נטען', (rows) => [
    settings.shopBot
      ? nothing
      : html`<p class="quiet">כפתורי ההזמנה יופיעו בעמוד החנות כשיוגדר שם הבוט (<bdi dir="ltr">TG_BOT_NAME</bdi>).</p>`,
    rows.length
      ? html`<ul class="list">${rows.map(row)}</ul>`
      : html`<p class="quiet">הקטלוג ריק. הוסף מוצר ראשון, והוא יופיע בעמוד החנות.</p>`,
  ])

/**
 * A price of null is shown as a dash and a cost of null as a missing cost, while 0 is a real
 * amount and is shown as one. Compare with null here, not by truthiness.
 */
function row(product: Product): TemplateResult {
  const { name, category, price, cost, in_stock, visible, image_url } = product
  return html`
    <li><button class=${`item ${visible ? '' : 'off'}`} @click=${() => editProduct(product)}>
      ${picture(image_url)}
      <span class="text">
        <b><bdi>${name}</bdi></b>
        <small>${category || 'בלי קטגוריה'}${visible ? nothing : ' · 🙈 מוסתר'}${in_stock ? nothing : html` · <span class="tone warn">אזל מהמלאי</span>`}</small>
      </span>
      <span class="sum">
        <b class="num">${price === null ? '—' : inShekels(price)}</b>
        <small class="quiet">${cost === null ? 'בלי עלות' : `עלות ${inShekels(cost)}`}</small>
      </span>
    </button></li>`
}

/**
 * The alternative text is empty because the product's name stands beside the picture in the list.
 * The address may be undefined, as in the draft of a new product.
 */
const picture = (address: string | null | undefined): TemplateResult =>
  address
    ? html`<img class="product-picture" src=${address} alt="" loading="lazy">`
    : html`<span class="product-picture" aria-hidden="true">🛍️</span>`

/**
 * Edits a product, or a new one that starts in stock and visible. A chosen photo isn't uploaded
 * until saving. Until then photo holds the file, and the typed image_url holds a temporary browser
 * address for its preview. The two must change together: while photo is set, forget takes that
 * address for one it has to release.
 */
export function editProduct(product?: Product): void {
  const draft = draftOf<Product>(product ?? { in_stock: true, visible: true })
  let photo: File | null = null
  const text = (
    name: 'name' | 'category' | 'spec' | 'tag',
    label: string,
    maxLength: number,
    more: { placeholder?: string; autofocus?: boolean } = {},
  ) =>
    textField({
      ...more,
      label,
      maxLength,
      value: valueIn(draft, name) ?? '',
      input: (value) => type(draft, { [name]: value }),
    })
  // An emptied amount is kept as null, which differs from 0: a product without a price is sold on
  // request.
  const amount = (name: 'price' | 'was_price' | 'cost', label: string, hint?: string) =>
    moneyField({
      label,
      hint,
      unit: '₪',
      value: valueIn(draft, name) ?? null,
      input: (value) => type(draft, { [name]: value }),
    })

  const sheet = openSheet(
    { title: product ? 'עריכת מוצר' : 'מוצר חדש', layout: 'side', mayClose: () => mayLeave(draft) },
    (): TemplateResult => html`
      <form class="stack product-form" novalidate @submit=${press(saveProduct)}>
        <div class="row">
          ${picture(valueIn(draft, 'image_url'))}
          <div class="buttons">
            <button type="button" class="button small" @click=${choosePhoto}>${valueIn(draft, 'image_url') ? 'החלף תמונה' : 'הוסף תמונה'}</button>
            ${valueIn(draft, 'image_url') ? html`<button type="button" class="button bare small" @click=${() => show(null)}>הסר</button>` : nothing}
          </div>
        </div>
        ${text('name', 'שם *', 80, { autofocus: !product })}
        <div class="halves">
          ${amount('price', 'מחיר', 'ריק = המחיר יימסר בפנייה')}
          ${amount('was_price', 'מחיר קודם', 'יוצג עם קו עליו')}
          ${amount('cost', 'עלות לחנות', 'לא מוצגת לקונים')}
          ${numberField({ label: 'מקום בקטלוג', hint: 'המספר הקטן מופיע ראשון', whole: true, value: valueIn(draft, 'sort_order') ?? 0, input: (place) => type(draft, { sort_order: place ?? 0 }) })}
          ${checkField({ label: 'במלאי', value: valueIn(draft, 'in_stock'), change: (in_stock) => type(draft, { in_stock }) })}
          ${checkField({ label: 'מוצג בחנות', value: valueIn(draft, 'visible'), change: (visible) => type(draft, { visible }) })}
        </div>
        <div @input=${offerCategories}>${text('category', 'קטגוריה', 40)}</div>
        <div class="halves">
          ${text('spec', 'כמות או מינון', 60, { placeholder: '1 ק״ג' })}
          ${text('tag', 'תווית', 20, { placeholder: 'חדש' })}
        </div>
        ${textArea({ label: 'תיאור', rows: 2, maxLength: 600, value: valueIn(draft, 'description') ?? '', input: (description) => type(draft, { description }) })}
        ${product ? html`<button type="button" class="button bare danger" @click=${press(() => removeProduct(product))}>מחק מוצר</button>` : nothing}
        ${formEnd(() => sheet.close(), '💾 שמור', draft.mistake, draft.isSaving && 'שומר...')}
      </form>`,
  )
  // Releases the preview's address however the sheet was closed. After a successful save there is
  // nothing left to release, because the uploaded address has replaced it.
  void sheet.closed.then(forget)

  /** Suggests known categories, so that a typing error doesn't create a new one. */
  function offerCategories({ target }: Event): void {
    const typed = (target as HTMLInputElement).value.trim()
    // The empty array makes flatMap drop products without a category, and the set leaves one of
    // each name.
    const known = new Set((products.of(wholePage) ?? []).flatMap(({ category }) => category || []))
    // Matches anywhere in the name. An empty field offers every known category, and one typed in
    // full is no longer offered itself.
    const fitting = [...known].filter((category) => category !== typed && category.includes(typed))
    suggest(
      target as HTMLElement,
      fitting.map((category) => ({ text: category, pick: () => type(draft, { category }) })),
    )
  }

  // The file is remembered only after show, because show calls forget, which clears photo. In the
  // opposite order the preview would appear, but the new file would never be uploaded.
  async function choosePhoto(): Promise<void> {
    const [chosen] = await chooseFiles({ accept: 'image/*' })
    // Closing the file chooser without a choice keeps the current picture.
    if (!chosen) return
    show(URL.createObjectURL(chosen))
    photo = chosen
  }

  function show(image_url: string | null): void {
    // Must come before the draft changes: forget reads the old address from the draft, and would
    // otherwise release the new one.
    forget()
    type(draft, { image_url })
  }

  // Can be called repeatedly, since photo is null after the first time. An address that came from
  // the stored row is never released, as photo is set only for a file chosen here.
  function forget(): void {
    if (photo) URL.revokeObjectURL(draft.typed.image_url!)
    photo = null
  }

  // Checks the fields first, so that a refused form uploads nothing, then uploads the photo, and
  // only then writes the row, which needs the photo's public address.
  async function saveProduct(): Promise<void> {
    const prices = [valueIn(draft, 'price'), valueIn(draft, 'was_price'), valueIn(draft, 'cost')]
    if (!valueIn(draft, 'name')?.trim()) return refuse(draft, 'יש להזין שם')
    // An empty price counts as 0 and passes.
    if (prices.some((price) => (price ?? 0) < 0)) return refuse(draft, 'מחיר לא יכול להיות שלילי')
    if (photo) {
      const { data, error } = await upload(photo)
      if (error) return refuse(draft, `התמונה לא הועלתה: ${error.message}`)
      // Puts the public address in the draft in place of the temporary one, and clears photo. If
      // storing the row then fails, the next press reuses this upload. After a failed upload photo
      // is still set, so the next press tries again.
      show(data)
    }
    const isStored = await save(draft, (change) =>
      product
        ? storeRow('shop_products', { id: product.id }, change, { follows: product })
        : add('shop_products', draft, change),
    )
    if (!isStored) return
    await sheet.close()
    toast(product ? 'המוצר עודכן ✓' : 'המוצר נוסף ✓')
    await products.load(wholePage)
  }

  // Takes the name from the stored product, so the question names it as the list does, even if
  // another name has been typed in the form.
  async function removeProduct({ id, name }: Product): Promise<void> {
    const question = `למחוק את ${name}?\n\nהזמנות שכבר בוצעו שומרות את השם והמחיר שלו. כדי רק להסתיר אותו, בטל את "מוצג בחנות".`
    if (!(await ask(question, { yes: 'מחק', no: 'השאר', danger: true }))) return
    const answer = await sb.from('shop_products').delete().eq('id', id).returning('id')
    if (succeeded(answer, 'המוצר כבר נמחק')) toast('נמחק')
    await sheet.close()
    await products.load(wholePage)
  }
}

/**
 * Uploads a photo in the size that the shop's page shows. Each upload has its own path, and a replaced photo is deleted
 * with the last row that uses it.
 */
async function upload(photo: File) {
  const bucket = sb.storage('coach-assets')
  const path = `shop/${newRequestKey()}`
  // If shrinking yields nothing, the photo is sent as it was chosen. The content type below is
  // read from the file that is really sent, which may not be the chosen one.
  const file = (await shrinkPhoto(photo, { longest: 1000 })) ?? photo
  const { error } = await bucket.upload(path, file, { contentType: file.type })
  // Exactly one of data and error is null, so the caller may use the address once it has ruled out
  // an error.
  return error ? { data: null, error } : { data: bucket.publicLink(path), error: null }
}
