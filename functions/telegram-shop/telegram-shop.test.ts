/*
 * Plays a buyer who writes to the shop's bot and presses its buttons, and checks the bot's
 * messages and the stored orders. Updates go through the HTTP endpoint, the function answers
 * through a recorded bot, and `said` turns the recorded messages into short values to compare. The
 * open order lives in the database, so the calls of one test build on each other and their order
 * matters. Each test starts without orders and with the same products and presenters.
 */
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { standIns } from '../../backend/outside/stand-ins.ts'
import { smallWorld } from '../../tests/database.ts'
import { testServer } from '../../tests/server.ts'

const db = await smallWorld()
const server = await testServer(db.url)
afterAll(() => server.stop())
const { bot } = standIns(server.settings)
// The settings of the running server are changed in place. `post` sends the same secret unless a
// test asks for another.
server.settings.outside.botSecret = 'secret'
Object.assign(server.settings.shop, { ownerChat: '99', contact: 'shop_owner' })

const chat = { id: 7 }
const from = { username: 'noa_b', first_name: 'נועה', last_name: 'ברק' }

/**
 * A string is sent as it is, so that a test can post something that isn't JSON. GET goes without a
 * body because fetch refuses one there.
 */
async function post(update: object | string, { secret = 'secret', method = 'POST' } = {}) {
  const answer = await fetch(`${server.url}/functions/v1/telegram-shop`, {
    method,
    headers: { 'x-telegram-bot-api-secret-token': secret },
    ...(method === 'POST' && { body: typeof update === 'string' ? update : JSON.stringify(update) }),
  })
  return `${answer.status} ${await answer.text()}`
}

/** Sends an update and returns the bot's messages, each with the data of its buttons. */
async function said(update: object): Promise<unknown[]> {
  // Empties the recording first, so that only the messages caused by this update are returned.
  bot.sent.length = 0
  expect(await post(update)).toBe('200 ok')
  // Leaves out the call that ends a button's loading state, which each press causes as well.
  return bot.sent
    .filter(({ url }) => url.endsWith('/sendMessage'))
    .map(({ body }) => {
      const { inline_keyboard: rows = [] } = (body.reply_markup ?? {}) as {
        inline_keyboard?: { text: string; callback_data?: string; url?: string }[][]
      }
      // The bot puts one button in each row, so the first of a row is all there is. A link button
      // has no data and shows its address instead.
      const buttons = rows.map(([button]) => button!.callback_data ?? button!.url)
      // Plain text means a message without buttons. With buttons it is a list, the text first.
      return buttons.length ? [body.text, ...buttons] : body.text
    })
}
/**
 * `write` and `press` send no update number, so the check for repeated updates doesn't swallow a
 * second identical message. A press without a date counts as recent.
 */
const write = (text: string) => said({ message: { chat, from, text } })
/** `date` is when the button's message was sent, in seconds. */
const press = (data: string, date?: number) =>
  said({ callback_query: { id: '1', data, message: { chat, date } } })
const orders = () => db.sql`select * from shop_orders order by id`

let product = ''
let presenter = ''

beforeEach(async () => {
  bot.reset()
  // Numbering restarts at 1, which lets the tests name rows directly: product 2 is hidden, product
  // 3 is sold out, and presenter 3 is inactive.
  await db.sql`truncate shop_orders, shop_products, presenters, tg_updates restart identity`
  // The first name holds "<", ">" and a quotation mark, because messages are sent as HTML and must
  // show them escaped.
  const added = await db.sql`insert into shop_products ${db.sql([
    { name: 'חלבון <1 ק"ג>', price: 350, cost: 200, visible: true, in_stock: true },
    { name: 'טיוטה', price: 1, cost: 1, visible: false, in_stock: true },
    { name: 'אזל', price: 1, cost: 1, visible: true, in_stock: false },
  ])} returning id`
  product = added[0]!.id
  const people = await db.sql`insert into presenters ${db.sql([
    { name: 'ליאב', pct: 25, markets: 'shop', active: true },
    { name: 'גל', pct: 25, markets: 'app', active: true },
    { name: 'כבוי', pct: 25, markets: 'shop', active: false },
    { name: 'בר', pct: 10, markets: 'both', active: true },
  ])} returning id`
  presenter = people[0]!.id
})

test('an order runs from the first message to the owner, with its details corrected on the way', async () => {
  // Only presenters 1 and 4 are offered, sorted by name: the second belongs to another market, and
  // the third is inactive.
  expect(await write(`/start p${product}`)).toEqual([
    [
      '<b>חלבון &lt;1 ק&quot;ג&gt;</b> · 350 ₪\n\nמי הפנה אותך אלינו?',
      'ref:4',
      `ref:${presenter}`,
      'ref:none',
    ],
  ])
  expect(await press(`ref:${presenter}`)).toEqual([expect.stringContaining('<code>שם מלא\nטלפון\n')])
  // Without a phone the order stays at the details, so the next message is read as details again.
  expect(await write('נועה, הרצל 12')).toEqual([expect.stringMatching(/^לא מצאתי מספר טלפון/)])
  const methods = ['pay:ביט', 'pay:העברה בנקאית', 'pay:מזומן במסירה']
  expect(await write('נועה\n052-5550123\nהרצל 12')).toEqual([['איך נוח לך לשלם?', ...methods]])
  const summary = (address: string) => `<b>סיכום ההזמנה</b>

🧪 חלבון &lt;1 ק&quot;ג&gt; · 350 ₪
👤 נועה
📞 0525550123
📍 ${address}
💳 ביט
🎤 הופנה ע״י ליאב

<b>סה״כ: 350 ₪</b>`
  expect(await press('pay:ביט')).toEqual([[`${summary('הרצל 12')}\n\nהכל נכון?`, 'ok', 'fix']])
  // Goes back to the details but keeps the product and the presenter. The payment is asked for
  // again afterwards.
  await press('fix')
  await write('נועה\n052-5550123\nהרצל 14')
  await press('pay:ביט')
  // Confirming sends two messages, the thanks to the buyer and the order to the owner. The
  // commission is 25% of the price less the cost: (350 - 200) × 0.25 = 37.5.
  expect(await press('ok')).toEqual([
    expect.stringMatching(/^✅ ההזמנה נקלטה!/),
    [
      `🛒 <b>הזמנה חדשה #1</b>\n\n${summary('הרצל 14')}\n\n👤 נועה ברק (@noa_b)\n💰 עמלה: 37.5 ₪ (25%)`,
      'https://t.me/noa_b',
    ],
  ])
  // The submitted order is no longer a draft, so a second press finds nothing open and the owner
  // isn't notified again.
  expect(await press('ok')).toEqual([expect.stringMatching(/^ההזמנה הזו כבר נסגרה/)])
  expect(await orders()).toMatchObject([{ status: 'submitted', step: 'done', commission_amount: '37.50' }])
})

test('handles an update once, and only with the secret', async () => {
  const update = { update_id: 5, message: { chat, text: `/start p${product}` } }
  expect(await post(update, { secret: 'wrong' })).toBe('403 forbidden')
  expect(await post('', { method: 'GET' })).toBe('200 ok')
  // Unreadable JSON is taken as an empty update, and gets the usual answer.
  expect(await post('no JSON')).toBe('200 ok')
  expect(await db.sql`select from tg_updates`).toHaveLength(0)
  // The same update arrives twice at once. Only one can store its number, and the other ends
  // there, which leaves one order and one message.
  expect(await Promise.all([post(update), post(update)])).toEqual(['200 ok', '200 ok'])
  expect(await orders()).toHaveLength(1)
  expect(bot.sent).toHaveLength(1)
})

test('only a visible product in stock starts an order, and a new order replaces the open one', async () => {
  const contact = '\nלשאלות: @shop_owner'
  const none = [`להזמנה חדשה בחר מוצר בקטלוג ולחץ "להזמנה" 🧪${contact}`]
  const greeting = [`היי 👋\nלהזמנה בחר מוצר בקטלוג ולחץ "להזמנה".${contact}`]
  const unknown = [`המוצר לא נמצא בקטלוג. ייתכן שהוסר.${contact}`]
  expect(await write('שלום')).toEqual(none)
  expect(await write('/id')).toEqual(["מזהה הצ'אט שלך:\n<code>7</code>"])
  // Three parameters that name no product: none at all, a word, and a number of 19 digits, one
  // more than is accepted.
  for (const text of ['/start', '/start חלבון', `/start p${'1'.repeat(19)}`]) {
    expect([text, ...(await write(text))]).toEqual([text, ...greeting])
  }
  // 18 digits are accepted and looked up. The number stays a string all the way, as JavaScript
  // would round it.
  expect(await write(`/start p${'9'.repeat(18)}`)).toEqual(unknown)
  // A hidden product gets the same answer as one that doesn't exist.
  expect(await write('/start p2')).toEqual(unknown)
  await write(`/start p${product}`)
  expect(await write('/start p3')).toEqual([
    '<b>אזל</b> אזל מהמלאי כרגע 😕\nכתוב לי ואעדכן כשיחזור: @shop_owner',
  ])
  // Asking for a sold-out product leaves the open order as it was. Only a product that can be
  // ordered replaces it.
  expect(await orders()).toMatchObject([{ status: 'draft' }])
  await write(`/start p${product}`)
  expect(await orders()).toMatchObject([
    { status: 'cancelled', note: 'הוחלף בהזמנה חדשה' },
    { status: 'draft', step: 'referrer' },
  ])
})

test('a forged button changes nothing, and a presenter who is no longer offered earns nothing', async () => {
  await write(`/start p${product}`)
  const before = await orders()
  // Each value misses what the bot offers, for example an unknown payment method or a presenter's
  // number of 16 digits where 15 are accepted. The bot sends no message at all for them.
  for (const data of ['pay:חינם', 'pay:', 'ref:', 'ref:1;2', `ref:${'9'.repeat(16)}`, 'status:paid', '']) {
    expect([data, ...(await press(data))]).toEqual([data])
  }
  expect(await orders()).toEqual(before)
  // Well formed, but this presenter is inactive. The buyer isn't held up: the order goes on
  // without a presenter or commission.
  await press('ref:3')
  expect(await orders()).toMatchObject([{ step: 'details', presenter_id: null, commission_amount: null }])
})

test('repeats a question whose answer could not be stored, and doesn’t thank the buyer too early', async () => {
  // The failure to store is logged, which is expected here and would only clutter the output.
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  await write(`/start p${product}`)
  await press('ref:none')
  // Lets the order stay at the details but blocks the step to the payment. "not valid" skips the
  // check of existing rows, while each new write is still checked.
  await db.sql`alter table shop_orders add constraint full_disk check (step = 'details') not valid`
  expect(await write('נועה\n0525550123\nהרצל 12')).toEqual([expect.stringContaining('את פרטי המשלוח')])
  await db.sql`alter table shop_orders drop constraint full_disk`
  await write('נועה\n0525550123\nהרצל 12')
  await press('pay:ביט')
  // Now the order can't leave the draft status, so confirming fails and the buyer sees the summary
  // again and no thanks.
  await db.sql`alter table shop_orders add constraint full_disk check (status = 'draft') not valid`
  expect(await press('ok')).toEqual([[expect.stringContaining('הכל נכון?'), 'ok', 'fix']])
  await db.sql`alter table shop_orders drop constraint full_disk`
  log.mockRestore()
  // The order counts as submitted even if neither the buyer nor the owner can be reached.
  bot.always({ unreachable: true })
  expect(await post({ callback_query: { id: '1', data: 'ok', message: { chat } } })).toBe('200 ok')
  expect(await orders()).toMatchObject([{ status: 'submitted' }])
})

test('a button of an earlier message confirms and changes nothing, and brings the open question again', async () => {
  const whoSentYou = [expect.arrayContaining([expect.stringContaining('מי הפנה אותך אלינו?')])]
  const details = [expect.stringContaining('את פרטי המשלוח')]
  const isAllRight = (address: string) => [[expect.stringContaining(address), 'ok', 'fix']]
  // Takes an order up to the confirmation and returns that last question.
  const order = async (address: string) => {
    await write(`/start p${product}`)
    await press('ref:none')
    await write(`נועה\n0525550123\n${address}`)
    return press('pay:ביט')
  }
  await order('הרצל 12')
  const sent = Math.floor(Date.now() / 1000)
  await write(`/start p${product}`)
  // These presses carry no date and count as recent, so it is the step of the new order that turns
  // them away.
  for (const data of ['ok', 'fix', 'pay:ביט']) expect([data, await press(data)]).toEqual([data, whoSentYou])
  await press(`ref:${presenter}`)
  // "fix" is missing here because it is allowed at this step.
  for (const data of ['ok', 'pay:ביט']) expect([data, await press(data)]).toEqual([data, details])

  // In the same state, only the time of the message tells two confirm buttons apart. 0 is a message from long ago.
  expect(await order('הרצל 14')).toEqual(isAllRight('הרצל 14'))
  // Both times lie before the open order by more than the two seconds that are allowed for a
  // difference between the clocks.
  for (const date of [0, sent - 60]) {
    for (const data of ['ok', 'fix', 'ref:none', 'pay:מזומן במסירה']) {
      expect([data, await press(data, date)]).toEqual([data, isAllRight('הרצל 14')])
    }
  }
  const open = { status: 'draft', step: 'confirm', payment_method: 'ביט' }
  expect((await orders()).at(-1)).toMatchObject(open)
  // Whole seconds can put the message just before the order's last change. Changed at 10.9 s and
  // sent at 10 s still passes, because 10 + 2 is at least 10.9. The two messages are the thanks
  // and the owner's notice.
  expect(await press('ok', Math.floor(Date.now() / 1000))).toHaveLength(2)
  expect((await orders()).at(-1)).toMatchObject({ status: 'submitted', address: 'הרצל 14' })
})

test('says what the shop’s page says for a price that is given on request', async () => {
  await db.sql`update shop_products set price = null`
  expect(await write(`/start p${product}`)).toEqual([
    expect.arrayContaining([expect.stringContaining('</b> · המחיר בפנייה\n')]),
  ])
  // The missing price must also get through the commission and the total, not only the first
  // message.
  await press(`ref:${presenter}`)
  await write('נועה\n0525550123\nהרצל 12')
  expect(await press('pay:ביט')).toEqual([
    expect.arrayContaining([expect.stringContaining('<b>סה״כ: המחיר בפנייה</b>')]),
  ])
})
