/** All texts of the bot. They are sent as HTML, so what people wrote is escaped. Button labels are plain text. */
import type { Tables } from '../../backend/client/client.ts'
import { escapeHtml } from '../../domain/escape-html.ts'

export type Order = Tables['shop_orders']['row']

/** Stored with the order as they are. */
export const PAYMENTS = ['ביט', 'העברה בנקאית', 'מזומן במסירה']

export const NOBODY = 'אף אחד / הגעתי לבד'

export const chatNumber = (chat: number): string => `מזהה הצ'אט שלך:\n<code>${chat}</code>`

/** Empty if no contact is set. */
const questions = (contact: string): string => (contact ? `\nלשאלות: @${esc(contact)}` : '')

export const greeting = (contact: string): string =>
  `היי 👋\nלהזמנה בחר מוצר בקטלוג ולחץ "להזמנה".${questions(contact)}`

export const notFound = (contact: string): string => `המוצר לא נמצא בקטלוג. ייתכן שהוסר.${questions(contact)}`

export const soldOut = (product: string, contact: string): string =>
  `<b>${esc(product)}</b> אזל מהמלאי כרגע 😕${contact ? `\nכתוב לי ואעדכן כשיחזור: @${esc(contact)}` : ''}`

export const noOrder = (contact: string): string =>
  `להזמנה חדשה בחר מוצר בקטלוג ולחץ "להזמנה" 🧪${questions(contact)}`

export const closedOrder = 'ההזמנה הזו כבר נסגרה. לחץ "להזמנה" בקטלוג כדי להתחיל מחדש.'

export const whoSentYou = (order: Order): string => {
  // The quantity line brings its own line break, so one blank line stands before the question
  // either way. Quantity 3 gives the product, "כמות: 3", a blank line and the question; quantity 1
  // just skips the second line.
  const count = order.qty > 1 ? `כמות: ${order.qty}\n` : ''
  return `<b>${esc(order.product_name)}</b> · ${price(order)}\n${count}\nמי הפנה אותך אלינו?`
}

/**
 * The line breaks of this template are sent as they stand, so indenting the text here would indent
 * the message.
 */
export const detailsPlease = `מעולה 🙌

שלח בהודעה <b>אחת</b> את פרטי המשלוח:

<code>שם מלא
טלפון
כתובת מלאה + עיר</code>

לדוגמה:
<i>נועה ברק
052-5550123
הרצל 12 דירה 4, חיפה</i>`

export const phonePlease = 'לא מצאתי מספר טלפון בהודעה 🤔\nשלח שוב וכלול טלפון ליצירת קשר.'

export const howToPay = 'איך נוח לך לשלם?'

export const isAllRight = (order: Order): string => `${summary(order)}\n\nהכל נכון?`

export const thanks = '✅ ההזמנה נקלטה!\n\nניצור איתך קשר בהקדם לתיאום התשלום והמשלוח.\nתודה 🙏'

/**
 * The summary has to come before the last line, which sends the reader to the phone number above
 * it. A commission of null or 0 leaves its line out.
 */
export function newOrder(order: Order): string {
  const { id, tg_name, tg_username, commission_amount, commission_pct } = order
  return [
    `🛒 <b>הזמנה חדשה #${id}</b>\n`,
    `${summary(order)}\n`,
    `👤 ${esc(tg_name)}${tg_username ? ` (@${esc(tg_username)})` : ''}`,
    ...(commission_amount ? [`💰 עמלה: ${sum(commission_amount)} (${commission_pct ?? 0}%)`] : []),
    ...(tg_username ? [] : ['⚠️ ללקוח אין שם משתמש — צור קשר בטלפון שלמעלה.']),
  ].join('\n')
}

/**
 * Used for the customer's confirmation and for the notice of a new order, so a change shows in
 * both. A missing detail becomes an empty string in `esc`, and `||` then puts a dash. Two units at
 * 249.9 show the unit price, "× 2" and a total of 499.8; a quantity of 0 is totalled as one unit.
 */
function summary(order: Order): string {
  const { product_name, qty, presenter_name } = order
  return [
    '<b>סיכום ההזמנה</b>\n',
    `🧪 ${esc(product_name)} · ${price(order)}${qty > 1 ? ` × ${qty}` : ''}`,
    `👤 ${esc(order.customer_name) || '—'}`,
    `📞 ${esc(order.customer_phone) || '—'}`,
    `📍 ${esc(order.address) || '—'}`,
    `💳 ${esc(order.payment_method) || '—'}`,
    ...(presenter_name ? [`🎤 הופנה ע״י ${esc(presenter_name)}`] : []),
    `\n<b>סה״כ: ${price(order, qty || 1)}</b>`,
  ].join('\n')
}

/** Some prices are only given on request. The shop's page says the same for them. */
const price = ({ product_price }: Order, units = 1): string =>
  product_price === null ? 'המחיר בפנייה' : sum(product_price * units)

/** 249.9 → "249.9 ₪": unlike the pages, the bot doesn't fill up the agorot. */
const sum = (amount: number): string => `${amount.toLocaleString('he-IL')} ₪`

/**
 * As a const, it can't be used before the module has run this far. The functions above call it
 * later, but a constant text above would throw if it did.
 */
const esc = (text: string | null): string => escapeHtml(text ?? '')
