/** The owner's shop: from the catalogue through the chat bot to the parcel. */
import type { Page } from '@playwright/test'
import { standIns } from '../backend/outside/stand-ins.ts'
import { expect, loseAnswer, notice, test } from './road.ts'
import type { Town } from './town.ts'

/** A buyer's chat with the bot. Both functions return the bot's last message. */
function chatWith({ settings, url }: Town) {
  // Telegram repeats this token in a header with its updates, so `post` sends the same word along
  // with each of its own.
  settings.outside.botSecret = 'secret'
  const { bot } = standIns(settings)
  const chat = { id: 70 }
  const post = async (update: object) => {
    const headers = { 'x-telegram-bot-api-secret-token': 'secret' }
    await fetch(`${url}/functions/v1/telegram-shop`, {
      method: 'POST',
      headers,
      body: JSON.stringify(update),
    })
    // This relies on the bot sending its message before it answers the update. If it sends none,
    // the message before comes back again. The whole body is turned into text, so buttons can be
    // searched too.
    return JSON.stringify(bot.sent.at(-1)?.body)
  }
  return {
    write: (text: string) => post({ message: { chat, text, from: { first_name: 'נועה' } } }),
    press: (data: string) => post({ callback_query: { id: '1', data, message: { chat } } }),
  }
}

async function openShop(page: Page): Promise<void> {
  await page.goto('/admin/')
  await page.getByRole('button', { name: 'הזמנות שממתינות לתשלום' }).click()
}

test('an order runs from the first message to the parcel, and its commission follows the payment', async ({
  page,
  pageOf,
  town,
  sql,
}) => {
  // The order button needs a bot's name, and this town has none.
  await page.route('**/shop/', async (route) => {
    // The page is fetched as usual and only the empty name is replaced. If the page wrote that
    // setting differently, nothing would be replaced and the link below would be missing.
    const answer = await route.fetch()
    const body = (await answer.text()).replace('"shopBot":""', '"shopBot":"shop_bot"')
    await route.fulfill({ response: answer, body })
  })
  await page.goto('/shop/')
  await expect(page.getByText('חגורת הרמה')).toBeHidden()
  const link = await page.getByRole('link', { name: 'להזמנה: שייקר' }).getAttribute('href')
  const { write, press } = chatWith(town)
  // The start word is taken from the shop's own link, so this also proves that the bot understands
  // what the shop sends.
  expect(await write(`/start ${new URL(link!).searchParams.get('start')}`)).toContain('מי הפנה אותך')
  const [liav] = await sql`select id from presenters where name = 'ליאב שחר'`
  await press(`ref:${liav!.id}`)
  await write('נועה ברק\n052-5550199\nהרצל 12, חיפה')
  await press('pay:ביט')
  // Goes back to the details before confirming: the address changes from 12 to 14, and the summary
  // must show the new one.
  await press('fix')
  await write('נועה ברק\n052-5550199\nהרצל 14, חיפה')
  expect(await press('pay:ביט')).toContain('הרצל 14')
  expect(await press('ok')).toContain('ההזמנה נקלטה')

  const owner = await pageOf('owner')
  await openShop(owner)
  const order = owner.getByRole('listitem').filter({ hasText: 'הרצל 14, חיפה' })
  const commission = owner.getByRole('row', { name: 'ליאב שחר' })
  // The buyer typed 052-5550199. For the link the leading 0 gives way to +972 and the dash is
  // dropped.
  await expect(order.getByRole('link', { name: 'טלפון אל נועה ברק' })).toHaveAttribute(
    'href',
    'tel:+972525550199',
  )
  await expect(commission).toContainText('30.63 ₪')
  await order.getByRole('button', { name: '✓ שולם' }).click()
  // 30.63 + 6.25 = 36.88. With 6.25 as a quarter, the profit is 25 ₪, which leaves 14 ₪ of the
  // price as cost.
  await expect(commission).toContainText('36.88 ₪') // 6.25 ₪ more: a quarter of the profit on 39 ₪
  await owner.locator('.toasts').getByRole('button', { name: 'בטל' }).click()
  await expect(commission).toContainText('30.63 ₪')
  await order.getByRole('button', { name: '✓ שולם' }).click()
  await order.getByRole('button', { name: '📦 נשלח' }).click()
  await expect(order).toBeHidden()
  await owner.getByRole('button', { name: 'הזמנות שנשלחו' }).click()
  await expect(order).toBeVisible()
  await expect(commission).toContainText('36.88 ₪')

  // The buyer has cancelled, which the owner noted on a phone. This page doesn't know it yet.
  const straps = owner.getByRole('listitem').filter({ hasText: 'רחל פרץ' })
  await sql`update shop_orders set status = 'cancelled' where customer_name = 'רחל פרץ'`
  await straps.getByRole('button', { name: '✓ שולם' }).click()
  await notice(owner, 'ההזמנה השתנתה בינתיים')
  await expect(straps).toBeHidden()
})

test('a price that is given on request comes with the payment, and brings the presenter their commission', async ({
  pageOf,
  town,
  sql,
}) => {
  // Without a price the product is one whose price is given on request. The cost of 1,000 is what
  // the commission at the end is reckoned from.
  const [bike] = await sql`insert into shop_products (name, cost) values ('אופניים', 1000) returning id`
  const [liav] = await sql`select id from presenters where name = 'ליאב שחר'`
  const { write, press } = chatWith(town)
  await write(`/start p${bike!.id}`)
  await press(`ref:${liav!.id}`)
  await write('נועה ברק\n+972 52 555 0199\nהרצל 12, חיפה')
  expect(await press('pay:ביט')).toContain('סה״כ: המחיר בפנייה')
  await press('ok')

  const owner = await pageOf('owner')
  await openShop(owner)
  const order = owner.getByRole('listitem').filter({ hasText: 'אופניים' })
  await expect(order).toContainText('המחיר בפנייה')
  const commission = owner.getByRole('row', { name: 'ליאב שחר' })
  // Takes the last sum in the row, so '30.63 ₪' at its end gives 30.63. Only the first comma is
  // removed, which does for sums below a million.
  const sum = async () =>
    Number((await commission.innerText()).match(/([\d.,]+) ₪\s*$/)![1]!.replace(',', ''))
  const before = await sum()
  const pay = async (price: string) => {
    await order.getByRole('button', { name: '✓ שולם' }).click()
    await owner.getByRole('dialog').getByRole('textbox').fill(price)
    await owner.getByRole('dialog').getByRole('button', { name: 'אישור' }).click()
  }
  await pay('')
  await expect(owner.getByRole('dialog')).toContainText('צריך למלא')
  // An empty price is turned down and the dialog stays open, so it is cancelled before `pay` opens
  // it anew.
  await owner.getByRole('dialog').getByRole('button', { name: 'ביטול' }).click()
  await pay('13500') // a zero too many
  await expect(order).toContainText('13,500 ₪')
  await owner.locator('.toasts').getByRole('button', { name: 'בטל' }).click()
  await expect(order).toContainText('המחיר בפנייה')
  await pay('1,350')
  await expect(order).toContainText('1,350 ₪')
  // 1,350 less the cost of 1,000 leaves 350, and a quarter of that is 87.5. Close is enough,
  // because adding to a sum with decimals can be off by a tiny fraction.
  await expect.poll(sum).toBeCloseTo(before + 87.5) // a quarter of the profit
})

test('a new product shows in the shop once although its answer got lost, and a new presenter in the bot while active', async ({
  page,
  pageOf,
  town,
}) => {
  const owner = await pageOf('owner')
  await openShop(owner)
  await owner.getByRole('button', { name: 'קטלוג' }).click()
  await owner.getByRole('button', { name: '+ מוצר' }).click()
  const editor = owner.getByRole('dialog', { name: 'מוצר חדש' })
  await editor.getByRole('textbox', { name: 'שם *' }).fill('מגבת אימון')
  await editor.getByRole('textbox', { name: 'מחיר', exact: true }).fill('49,9')
  await editor.getByRole('textbox', { name: 'עלות לחנות' }).fill('17')
  // Waiting starts before the click, or the event could be over before anybody listens.
  const chosen = owner.waitForEvent('filechooser')
  await editor.getByRole('button', { name: 'הוסף תמונה' }).click()
  await (await chosen).setFiles('example/pictures/shop-shaker.webp')
  const mend = await loseAnswer(owner, 'shop_products/upsert')
  await editor.getByRole('button', { name: '💾 שמור' }).click()
  await expect(editor.getByRole('alert')).toContainText('שגיאה')
  mend()
  // The first save may have been stored although its answer got lost. Saving again from the same
  // editor must change that product, not add a second; 59.90 in the shop shows that the later
  // values won.
  await editor.getByRole('textbox', { name: 'מחיר', exact: true }).fill('59,9')
  await editor.getByRole('textbox', { name: 'עלות לחנות' }).fill('')
  await editor.getByRole('button', { name: '💾 שמור' }).click()
  await notice(owner, 'המוצר נוסף ✓')
  await expect(owner.getByRole('button', { name: 'מגבת אימון' })).toContainText('בלי עלות')

  await page.goto('/shop/')
  const towel = page.getByRole('listitem').filter({ hasText: 'מגבת אימון' })
  await expect(towel).toHaveCount(1)
  await expect(towel).toContainText('59.90 ₪')
  // `naturalWidth` is 0 until the picture has loaded, hence the poll.
  await expect
    .poll(() => towel.locator('img').evaluate((picture: HTMLImageElement) => picture.naturalWidth))
    .toBe(480)

  await owner.getByRole('button', { name: '+ הגדר פרזנטור' }).click()
  const presenter = owner.getByRole('dialog', { name: 'פרזנטור חדש' })
  await presenter.getByRole('textbox', { name: 'שם *' }).fill('שקד')
  await presenter.getByRole('textbox', { name: 'אחוז מכל עסקה' }).fill('101')
  await presenter.getByRole('button', { name: '💾 שמור' }).click()
  await expect(presenter.getByRole('alert')).toHaveText('האחוז חייב להיות בין 0 ל-100')
  await presenter.getByRole('textbox', { name: 'אחוז מכל עסקה' }).fill('')
  await presenter.getByRole('combobox', { name: 'מה הוא משווק' }).selectOption('החנות')
  await presenter.getByRole('button', { name: '💾 שמור' }).click()
  await notice(owner, 'הפרזנטור נוסף ✓')
  const { write } = chatWith(town)
  // The quotes make the name match as a whole text of its own in the JSON, such as a button's
  // label, not as part of a sentence.
  expect(await write('/start p1')).toContain('"שקד"')
  await owner.getByRole('button', { name: 'כבה: שקד' }).click()
  await notice(owner, 'הפרזנטור כובה')
  // A fresh message makes the bot answer anew; without it the last message would still be the one
  // with the name.
  expect(await write('עוד רגע')).not.toContain('"שקד"')
})
