/** Fills the owner's shop: products, presenters, and orders in every state from the first message to the parcel. */
import type { ISql as Sql } from 'postgres'
import type { Settings } from '../backend/settings.ts'
import { hoursAgo } from './days.ts'
import { upload } from './files.ts'

/**
 * Each name serves as the source file, the stored file and the picture of a product below. A
 * product whose picture isn't listed here would link to a file that this code doesn't upload.
 */
const DRAWN = ['protein', 'creatine', 'magnesium', 'shaker', 'bands']

/**
 * Shared by the upload and the product's link, which must agree on the path.
 */
const pathOf = (picture: string) => `shop/${picture}.webp`

// biome-ignore format: a table reads best with a row on each line
const products = [
  { name: 'אבקת חלבון, שוקולד', category: 'תוספים', spec: '1 ק״ג, 33 מנות', description: '24 גרם חלבון במנה, בלי סוכר מוסף.', price: 189, was_price: 219, cost: 118, picture: 'protein', tag: 'הכי נמכר' },
  { name: 'קריאטין מונוהידראט', category: 'תוספים', spec: '300 גרם, 60 מנות', description: 'טחון דק, נמס גם במים קרים.', price: 119, cost: 64.5, picture: 'creatine' },
  { name: 'מגנזיום', category: 'תוספים', spec: '90 כמוסות', price: 74.9, cost: 39.9, picture: 'magnesium', in_stock: false },
  { name: 'שייקר', category: 'ציוד', spec: '600 מ״ל', description: 'עם רשת, ונסגר בלי לטפטף.', price: 39, cost: 14, picture: 'shaker', tag: 'חדש' },
  { name: 'סט גומיות התנגדות', category: 'ציוד', spec: '4 רמות', description: 'לחימום, למתח בעזרה ולאימון בדרכים.', price: 129, was_price: 149, cost: 61, picture: 'bands' },
  { name: 'רצועות משיכה', category: 'ציוד', spec: 'זוג', price: 59, cost: 21 },
  { name: 'חגורת הרמה', category: 'ציוד', spec: 'עור, M עד XL', cost: 140, visible: false },
]

/**
 * Orders refer to presenters by name, so a name changed here must change there too, and it has to
 * stay unique for the lookup in take.
 */
const presenters = [
  { name: 'ליאב שחר', phone: '052-5550311', markets: 'shop', pct: 25, note: 'תשלום ב-10 לחודש' },
  { name: 'מאיה רוזן', phone: '054-5550312', markets: 'both', pct: 12.5 },
  { name: 'איתמר גל', markets: 'app', pct: 10 },
  { name: 'נטע הדר', phone: '050-5550314', markets: 'shop', pct: 15, active: false },
]

interface Example {
  /**
   * Must equal a product's name exactly, as the order finds its product by it.
   */
  product: string
  presenter?: string
  /**
   * Hours since the order was begun. The answers are dated 0.1 hours, six minutes, later.
   */
  hours: number
  status: string
  /** The buyer's user name on the chat platform. */
  tg_username?: string
  tg_name: string
  /** The answers to the bot's questions. Missing while the order is still open. */
  told?: {
    /**
     * These keys are spread straight into the update of shop_orders, so they have to be column
     * names of that table.
     */
    customer_name: string
    customer_phone: string
    address: string
    payment_method: string
    qty?: number
  }
}

// biome-ignore format: a table reads best with a row on each line
const orders: Example[] = [
  { product: 'קריאטין מונוהידראט', presenter: 'ליאב שחר', hours: 290, status: 'shipped', tg_username: 'gil_runs', tg_name: 'גיל', told: { customer_name: 'גיל אורן', customer_phone: '0525550321', address: 'ויצמן 8 דירה 2, כפר סבא', payment_method: 'ביט' } },
  { product: 'אבקת חלבון, שוקולד', presenter: 'מאיה רוזן', hours: 170, status: 'shipped', tg_name: 'סיון דגן', told: { customer_name: 'סיון דגן', customer_phone: '0545550322', address: 'הגפן 14, מודיעין', payment_method: 'העברה בנקאית', qty: 2 } },
  { product: 'שייקר', hours: 120, status: 'cancelled', tg_username: 'dor_l', tg_name: 'דור', told: { customer_name: 'דור לב', customer_phone: '0505550323', address: 'סוקולוב 40, חולון', payment_method: 'מזומן במסירה' } },
  { product: 'סט גומיות התנגדות', presenter: 'ליאב שחר', hours: 28, status: 'paid', tg_username: 'tamar_fit', tg_name: 'Tamar', told: { customer_name: 'תמר ניר', customer_phone: '0535550324', address: 'אלנבי 71 דירה 9, חיפה', payment_method: 'ביט' } },
  { product: 'אבקת חלבון, שוקולד', presenter: 'ליאב שחר', hours: 19, status: 'submitted', tg_username: 'omri_k', tg_name: 'עומרי קדם', told: { customer_name: 'עומרי קדם', customer_phone: '0525550325', address: 'הרצל 12 דירה 4, רחובות', payment_method: 'ביט' } },
  { product: 'רצועות משיכה', hours: 3, status: 'submitted', tg_name: 'רחל', told: { customer_name: 'רחל פרץ', customer_phone: '0585550326', address: 'השקמה 3, באר שבע', payment_method: 'מזומן במסירה' } },
  { product: 'קריאטין מונוהידראט', presenter: 'מאיה רוזן', hours: 2, status: 'draft', tg_username: 'yoni_s', tg_name: 'יוני' },
]

/**
 * Products and presenters go in before the orders, because each order looks up both by name.
 */
export async function shop(sql: Sql, settings: Settings) {
  const uploads = DRAWN.map((picture) => ({
    file: `pictures/shop-${picture}.webp`,
    bucket: 'coach-assets',
    path: pathOf(picture),
    owner_email: settings.adminEmail,
  }))
  await upload(sql, settings, uploads)
  const folder = `${settings.siteUrl}/storage/v1/public/coach-assets`
  // Adds one product per statement, as the products have different keys and the helper lists the
  // columns of the object it gets. A column left out takes its default. The position in the list
  // becomes the sort order, and picture is split off because the row stores a full link instead,
  // or null without a picture.
  for (const [index, { picture, ...product }] of products.entries()) {
    const row = { ...product, sort_order: index, image_url: picture ? `${folder}/${pathOf(picture)}` : null }
    await sql`insert into shop_products ${sql(row)}`
  }
  for (const presenter of presenters) await sql`insert into presenters ${sql(presenter)}`
  // Gives each order its own chat number, from 1 for the oldest to 7 for the draft.
  for (const [chat, order] of orders.entries()) await take(sql, chat + 1, order)
}

/** Takes the order as the bot does, then dates it back. */
async function take(sql: Sql, chat: number, order: Example) {
  // The null defaults matter, because the postgres library rejects undefined as a query parameter.
  const { product, presenter = null, hours, status, tg_username = null, tg_name, told } = order
  // Calls begin_order once for the product row with this name. A misspelled name selects no row,
  // so begun is undefined and reading its id below throws.
  const [begun] = await sql`
    select (begin_order(${chat}, ${tg_username}, ${tg_name}, id::text)).id from shop_products where name = ${product}`
  const { id } = begun!
  // The quantity is in place before choose_presenter runs. The last update writes the same number
  // again as part of told.
  if (told?.qty) await sql`update shop_orders set qty = ${told.qty} where id = ${id}`
  // An order without a presenter compares the name with null, which matches nothing, so the
  // procedure receives null as the presenter.
  await sql`select choose_presenter(${id}, (select id from presenters where name = ${presenter}))`
  const since = { status, created_at: hoursAgo(hours) }
  // Without answers this is undefined and spreads to nothing, so the draft gets only its status
  // and creation time. Otherwise an order begun 19 hours ago is submitted 18.9 hours ago.
  const done = told && { ...told, step: 'done', submitted_at: hoursAgo(hours - 0.1) }
  // Runs after both procedures, so that the status and times from the example are the ones that
  // remain.
  await sql`update shop_orders set ${sql({ ...since, ...done })} where id = ${id}`
}
