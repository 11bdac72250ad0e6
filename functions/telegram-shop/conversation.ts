/**
 * Takes an order in five steps: the product, who referred the buyer, the buyer's details, the payment method, and the
 * confirmation. The order is a database row from the first step on, so abandoned orders are visible too. Each answer
 * changes that row, and its `step` decides the next question.
 */
import type { Answer } from '../../backend/client/client.ts'
import type { Call } from '../function.ts'
import { read } from '../jobs/read.ts'
import { readDetails } from './details.ts'
import type { Order } from './texts.ts'
import * as texts from './texts.ts'

export interface Message {
  chat?: { id: number }
  /** When it was sent, in seconds. 0 if the platform no longer knows. */
  date?: number
  text?: string
  from?: { username?: string; first_name?: string; last_name?: string }
}

export interface Press {
  id: string
  data?: string
  message?: Message
}

/** Sends `callback_data` to the bot, or opens `url`. */
type Button = { text: string } & ({ callback_data: string } | { url: string })

export async function answerText(call: Call, message: Message = {}): Promise<void> {
  const chat = message.chat?.id
  const text = message.text?.trim()
  if (chat === undefined || !text) return
  const { contact } = call.settings.shop
  if (text === '/id') return say(call, chat, texts.chatNumber(chat))
  if (text.startsWith('/start')) return begin(call, chat, message, text.slice('/start'.length).trim())

  const order = await draftOf(call, chat)
  if (!order) return say(call, chat, texts.noOrder(contact))
  if (order.step !== 'details') return ask(call, order)
  const details = readDetails(text)
  if (!details) return say(call, chat, texts.phonePlease)
  return store(call, order, { ...details, step: 'payment' })
}

/** A button's data can be forged, so only values that the bot offers are accepted. */
export async function answerPress(call: Call, { id, data = '', message }: Press): Promise<void> {
  const calmed = send(call, 'answerCallbackQuery', { callback_query_id: id }) // ends the button's loading state at once
  const chat = message?.chat?.id
  if (chat !== undefined) await applyPress(call, chat, data, message!)
  await calmed
}

/**
 * Earlier messages keep their buttons, also those of an earlier order. A button that doesn't fit the open order gets the
 * open question again.
 */
async function applyPress(call: Call, chat: number, data: string, message: Message): Promise<void> {
  const order = await draftOf(call, chat)
  if (!order) return say(call, chat, texts.closedOrder)
  const { step } = order
  const isOfOrder = wasSentSince(order.created_at, message)
  if (data === 'ok') {
    // The buyer confirms what the message says, not what was changed after it.
    return step === 'confirm' && wasSentSince(order.updated_at, message)
      ? submit(call, order)
      : ask(call, order)
  }
  if (data === 'fix') {
    return isOfOrder && step !== 'referrer' ? store(call, order, { step: 'details' }) : ask(call, order)
  }
  const payment_method = texts.PAYMENTS.find((method) => data === `pay:${method}`)
  if (payment_method) {
    const hasDetails = step === 'payment' || step === 'confirm'
    return isOfOrder && hasDetails
      ? store(call, order, { payment_method, step: 'confirm' })
      : ask(call, order)
  }
  const [, presenter] = data.match(/^ref:(none|\d{1,15})$/) ?? []
  if (!presenter) return
  if (!isOfOrder) return ask(call, order)
  const p_presenter = presenter === 'none' ? null : Number(presenter)
  return goOn(call, order, await call.sb.rpc('choose_presenter', { p_order: order.id, p_presenter }))
}

/** In milliseconds. The chat platform's clock may be behind the database's, and it counts whole seconds. */
const CLOCK_DIFFERENCE = 2000

const wasSentSince = (moment: string, { date }: Message): boolean =>
  date === undefined || date * 1000 + CLOCK_DIFFERENCE >= Date.parse(moment)

/** `parameter` is "p" and the product's number, which may have more digits than a JavaScript number. */
async function begin(call: Call, chat: number, { from }: Message, parameter: string): Promise<void> {
  const { sb, settings } = call
  const { contact } = settings.shop
  const [, number] = parameter.match(/^p(\d{1,18})$/) ?? []
  if (!number) return say(call, chat, texts.greeting(contact))
  const products = sb.from('shop_products').select('name,visible,in_stock')
  const product = await read(products.eq('id', number as unknown as number).maybeOne())
  if (!product?.visible) return say(call, chat, texts.notFound(contact))
  const order =
    product.in_stock &&
    (await read(
      sb.rpc('begin_order', {
        p_chat: chat,
        p_username: from?.username || null,
        p_name: [from?.first_name, from?.last_name].filter(Boolean).join(' ') || null,
        p_product: number,
      }),
    ))
  return order ? ask(call, order) : say(call, chat, texts.soldOut(product.name, contact))
}

/** Thanks the buyer and notifies the owner, but only if the order was stored as the buyer saw it. */
async function submit(call: Call, order: Order): Promise<void> {
  const { data: submitted, error } = await call.sb
    .from('shop_orders')
    .update({ status: 'submitted', step: 'done', submitted_at: 'now' })
    .eq('id', order.id)
    .eq('status', 'draft')
    .eq('updated_at', order.updated_at)
    .returning()
    .maybeOne()
  if (error) return ask(call, order)
  if (!submitted) {
    const open = await draftOf(call, order.tg_chat_id)
    return open ? ask(call, open) : say(call, order.tg_chat_id, texts.closedOrder)
  }
  await say(call, order.tg_chat_id, texts.thanks)
  const { ownerChat } = call.settings.shop
  const { tg_username: name } = submitted
  const chat = name ? [{ text: `💬 שיחה עם @${name}`, url: `https://t.me/${name}` }] : []
  if (ownerChat) await say(call, ownerChat, texts.newOrder(submitted), chat)
}

const store = async (call: Call, order: Order, change: Partial<Order>): Promise<void> =>
  goOn(
    call,
    order,
    await call.sb
      .from('shop_orders')
      .update(change)
      .eq('id', order.id)
      .eq('status', 'draft')
      .returning()
      .maybeOne(),
  )

/** Asks the next question. If storing failed, the order is unchanged, and the same question is asked again. */
async function goOn(call: Call, order: Order, { data, error }: Answer<Order | null>): Promise<void> {
  if (error) console.error('telegram-shop', error.message)
  return data || error ? ask(call, data ?? order) : say(call, order.tg_chat_id, texts.closedOrder)
}

async function ask(call: Call, order: Order): Promise<void> {
  const chat = order.tg_chat_id
  switch (order.step) {
    case 'referrer':
      return say(call, chat, texts.whoSentYou(order), await presenterButtons(call))
    case 'details':
      return say(call, chat, texts.detailsPlease)
    case 'payment':
      return say(
        call,
        chat,
        texts.howToPay,
        texts.PAYMENTS.map((method) => ({ text: method, callback_data: `pay:${method}` })),
      )
    default:
      return say(call, chat, texts.isAllRight(order), [
        { text: '✅ אישור ההזמנה', callback_data: 'ok' },
        { text: '✏️ תיקון הפרטים', callback_data: 'fix' },
      ])
  }
}

/** Reads the presenters for each question, so that the owner's changes apply at once. */
async function presenterButtons({ sb }: Call): Promise<Button[]> {
  const offered = sb.from('presenters').select('id,name').eq('active', true).in('markets', ['shop', 'both'])
  const presenters = await read(offered.order('name'))
  return [
    ...presenters.map(({ id, name }) => ({ text: name, callback_data: `ref:${id}` })),
    { text: texts.NOBODY, callback_data: 'ref:none' },
  ]
}

/** Returns the chat's open order. A chat has at most one. */
const draftOf = ({ sb }: Call, chat: number): Promise<Order | null> =>
  read(
    sb
      .from('shop_orders')
      .select()
      .eq('tg_chat_id', chat)
      .eq('status', 'draft')
      .order('created_at', 'desc')
      .limit(1)
      .maybeOne(),
  )

const say = (call: Call, chat: number | string, text: string, buttons: Button[] = []): Promise<void> =>
  send(call, 'sendMessage', {
    chat_id: chat,
    text,
    parse_mode: 'HTML',
    disable_web_page_preview: true,
    ...(buttons.length && { reply_markup: { inline_keyboard: buttons.map((button) => [button]) } }),
  })

/** Ignores failures: the buyer's next message brings the same question again. */
const send = ({ outside }: Call, method: string, body: Record<string, unknown>): Promise<void> =>
  outside.bot(method, body).then(
    () => {},
    () => {},
  )
