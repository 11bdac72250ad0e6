/**
 * Orders from the bot: those waiting for payment first, then those to send, and the others in folded lines below. Only
 * an order's status is written here, never its copies of price, cost and commission. But a price that is given on
 * request comes with the payment.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { chatLink, internationalPhone } from '../../../domain/phone.ts'
import { sb } from '../../backend.ts'
import { isUnanswered, succeeded } from '../../rows/answers.ts'
import { once } from '../../rows/once.ts'
import { reading } from '../../rows/reading.ts'
import { askNumber } from '../../ui/ask.ts'
import { press } from '../../ui/button.ts'
import { shortDate } from '../../ui/dates.ts'
import { fold } from '../../ui/fold.ts'
import { chatIcon, phoneIcon } from '../../ui/icons.ts'
import { listRow } from '../../ui/list-row.ts'
import { menuButton } from '../../ui/menu.ts'
import { inShekels } from '../../ui/numbers.ts'
import { recordOf } from '../../ui/sections.ts'
import { toast } from '../../ui/toast.ts'
import { wholePage } from '../people.ts'
import { reloadButton } from '../reload-button.ts'
import { commissions } from './commissions.ts'
import { isOpen, type Order, openOrders } from './open-orders.ts'

type Status = 'submitted' | 'paid' | 'shipped' | 'cancelled'

/** The statuses that may follow each status. The first is the usual next step. */
const NEXT: Readonly<Record<string, readonly Status[]>> = {
  submitted: ['paid', 'cancelled'],
  paid: ['shipped', 'submitted', 'cancelled'],
  shipped: ['paid'],
  cancelled: ['submitted'],
}
const ACTIONS: Readonly<Record<Status, string>> = {
  submitted: 'החזר להמתנה לתשלום',
  paid: '✓ שולם',
  shipped: '📦 נשלח',
  cancelled: 'בטל את ההזמנה',
}
const DONE: Readonly<Record<Status, string>> = {
  submitted: 'ממתינה שוב לתשלום',
  paid: 'סומנה כשולמה ✓',
  shipped: 'סומנה כנשלחה ✓',
  cancelled: 'בוטלה',
}

const AT_FIRST = 50

/** Orders of one status that need nothing more. They load when their line is first opened. */
interface Past {
  status: 'shipped' | 'draft' | 'cancelled'
  icon: string
  title: string
  none: string
  limit: number
  isRead: boolean
}

const pastOf = recordOf((_opening: object): readonly Past[] =>
  (
    [
      ['shipped', '📦', 'הזמנות שנשלחו', 'עוד לא נשלחו הזמנות'],
      ['draft', '💬', 'שיחות שלא הושלמו', 'אין שיחות פתוחות'],
      ['cancelled', '✕', 'הזמנות שבוטלו', 'אין הזמנות שבוטלו'],
    ] as const
  ).map(([status, icon, title, none]) => ({ status, icon, title, none, limit: AT_FIRST, isRead: false })),
)

/** Newest first. */
const pastOrders = reading(({ status, limit }: Past) =>
  sb
    .from('shop_orders')
    .select()
    .eq('status', status)
    .order('created_at', 'desc')
    .order('id', 'desc')
    .limit(limit),
)

export const openOrdersCard = (opening: object): TemplateResult => html`
  <section class="card orders">
    <header class="head">
      <h2>🛒 הזמנות</h2>
      ${reloadButton(() => openOrders.load(wholePage))}
    </header>
    ${openOrders.view(wholePage, 'ההזמנות לא נטענו', (rows) => {
      if (!rows.length) return html`<p class="quiet">אין הזמנות שממתינות לתשלום או למשלוח.</p>`
      const waiting = (status: Status) => rows.filter((order) => order.status === status)
      return [
        group('⏳ ממתינות לתשלום', waiting('submitted'), opening),
        group('📦 לשליחה', waiting('paid'), opening),
      ]
    })}
  </section>`

const group = (title: string, orders: readonly Order[], opening: object): unknown =>
  orders.length
    ? html`
      <h3>${title} (${orders.length})</h3>
      <ul class="list">${orders.map((order, index) => orderRow(order, opening, !index && order.status === 'submitted'))}</ul>`
    : nothing

export const pastOrderLines = (opening: object): unknown =>
  pastOf(opening).map((past) =>
    fold({
      id: `orders-${past.status}`,
      icon: past.icon,
      title: past.title,
      body() {
        if (!past.isRead) {
          past.isRead = true
          void pastOrders.load(past)
        }
        return pastOrders.view(past, 'ההזמנות לא נטענו', (rows) =>
          rows.length
            ? html`
              <ul class="list">${rows.map((order) => orderRow(order, opening))}</ul>
              ${rows.length < past.limit ? nothing : html`<button class="button bare" @click=${press(() => readMore(past))}>עוד הזמנות</button>`}`
            : html`<p class="quiet">${past.none}</p>`,
        )
      },
    }),
  )

function readMore(past: Past): Promise<unknown> {
  past.limit += AT_FIRST
  return pastOrders.load(past)
}

function orderRow(order: Order, opening: object, isNext = false): TemplateResult {
  const { id, product_name, product_price, qty, customer_name, tg_name, customer_phone, address } = order
  const next = order.submitted_at ? (NEXT[order.status] ?? []) : []
  const first = isOpen(order) ? next[0] : undefined
  const rest = next.filter((status) => status !== first)
  const change = (status: Status) => changeStatus(order, status, opening)
  const name = customer_name || tg_name
  const isPriced = product_price !== null
  return listRow({
    title: html`<bdi>${product_name || '—'}</bdi>${qty > 1 ? ` × ${qty}` : nothing}`,
    note: html`
      <span>${name ? html`<bdi>${name}</bdi>` : 'בלי שם'}${customer_phone ? html` · <bdi dir="ltr">${customer_phone}</bdi>` : nothing}</span>
      ${address ? html`<span class="lines">${address}</span>` : nothing}
      <span>#${id} · ${shortDate(order.submitted_at ?? order.created_at)}${order.note ? ` · ${order.note}` : nothing}</span>
      ${order.presenter_name ? html`<span>🎤 <bdi>${order.presenter_name}</bdi> · עמלה ${isPriced ? inShekels(order.commission_amount ?? 0) : `${order.commission_pct ?? 0}%`}</span>` : nothing}`,
    value: isPriced ? inShekels(product_price * qty) : 'המחיר בפנייה',
    left: order.payment_method,
    actions: html`
      ${contacts(order, name)}
      ${first ? html`<button class=${`button ${isNext ? 'main' : ''}`} @click=${press(() => change(first))}>${ACTIONS[first]}</button>` : nothing}
      ${
        rest.length
          ? menuButton(`עוד על הזמנה ${id}`, () =>
              rest.map((status) => ({
                label: ACTIONS[status],
                danger: status === 'cancelled',
                run: () => void change(status),
              })),
            )
          : nothing
      }`,
  })
}

/**
 * Links to call and to chat with the buyer: in the bot's app if their user name is known, otherwise by phone number.
 */
function contacts({ tg_username, customer_phone }: Order, name: string | null): unknown {
  const number = internationalPhone(customer_phone)
  const chat = tg_username ? `https://t.me/${encodeURIComponent(tg_username)}` : number && chatLink(number)
  return [
    number
      ? html`<a class="button icon" href=${`tel:+${number}`} title="טלפון" aria-label=${`טלפון אל ${name}`}>${phoneIcon}</a>`
      : nothing,
    chat
      ? html`<a class="button icon" href=${chat} target="_blank" rel="noopener" title="צ׳אט" aria-label=${`צ׳אט עם ${name}`}>${chatIcon}</a>`
      : nothing,
  ]
}

/** Returns the price of an order that is paid. Asks for one that was given on request; undefined if the owner cancels. */
async function agreedPrice({ is_price_asked, product_name, product_price }: Order) {
  if (!is_price_asked) return product_price
  const field = { value: product_price, required: true, money: true, min: 1, unit: '₪' }
  return (await askNumber(`מה המחיר של ${product_name}?`, field)) ?? undefined
}

/**
 * Changes the status only if it is still the one shown, as another page may have changed it. The commission follows.
 * `before`: the order as it was, to take its last change back.
 */
async function changeStatus(order: Order, status: Status, opening: object, before?: Order): Promise<void> {
  const { id } = order
  const asksPrice = status === 'paid' && !before
  const product_price = asksPrice ? await agreedPrice(order) : (before ?? order).product_price
  if (product_price === undefined) return
  const change = order.is_price_asked ? { status, product_price } : { status }
  const update = sb.from('shop_orders').update(change).eq('id', id).eq('status', order.status)
  const answer = await once(update.returning())
  if (succeeded(answer, 'ההזמנה השתנתה בינתיים — הרשימה עודכנה')) {
    const now = answer.data[0]!
    openOrders.change(wholePage, (rows) => [...rows.filter((row) => row.id !== id), now].filter(isOpen))
    const back = () => void changeStatus(now, order.status as Status, opening, order)
    toast(`הזמנה #${id} ${DONE[status]}`, 'ok', before ? {} : { action: { label: 'בטל', run: back } })
  }
  const read = pastOf(opening).filter(({ isRead }) => isRead)
  const again = Promise.all([
    openOrders.load(wholePage),
    commissions.load(wholePage),
    ...read.map(pastOrders.load),
  ])
  if (!isUnanswered(answer)) await again // the owner shouldn't wait for a dead line twice
}
