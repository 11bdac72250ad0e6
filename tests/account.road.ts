/** Ordinary months of a trainee's account, as a coach writes them down. What the card asks for in the end must be right. */
import type { Page } from '@playwright/test'
import type { Sql } from 'postgres'
import { addMonths, currentDay } from '../domain/calendar.ts'
import { galit } from './classes.ts'
import { monthFrom } from './days.ts'
import { expect, notice, openTrainee, test, unfold } from './road.ts'

const roni = 'roni@example.test'

/** How many trainees the tests of this process have added. */
let added = 0

/** Adds a trainee whose periods began on these days, the last one being the present one. Nobody has charged their months. */
async function begin(
  sql: Sql,
  name: string,
  plan: string,
  price: number,
  days: string[],
  coach = roni,
): Promise<void> {
  const months = { 'ליווי חודשי': 1, 'ליווי 3 חודשים': 3, 'ליווי חצי שנה': 6 }[plan]!
  const email = `story.${++added}@example.test`
  const period = (start: string) => ({ coaching_start: start, coaching_end: addMonths(start, months) })
  const trainee = { email, name, coach_email: coach, plan_type: plan, subscription_price: price }
  await sql`insert into clients ${sql({ ...trainee, ...period(days[0]!) })}`
  await sql`update clients set was_over = false where name = ${name}` // added when the first period began, not today
  for (const day of days.slice(1))
    await sql`update clients set ${sql(period(day))}, periods = periods + 1 where name = ${name}`
}

/** Renews the periods that have ended, as every night. The new ones begin today. */
async function renew(sql: Sql, name: string): Promise<void> {
  await sql`update clients set auto_renew = true where name = ${name}`
  await sql`select run_auto_renewals()`
}

const incomeOf = async (sql: Sql, name: string) =>
  (
    await sql`select coalesce(sum(amount), 0)::float as sum from receipts r join clients c on c.email = client_email
    where name = ${name} and cancelled_at is null`
  )[0]!.sum

/** The name of a month on its button. */
const nameOf = (day: string) =>
  new RegExp(`^${new Date(`${day}T12:00`).toLocaleDateString('he-IL', { month: 'long', year: 'numeric' })}`)

/** What a coach does on the card of the open trainee. */
const coachOn = (panel: Page) => {
  const dialog = panel.getByRole('dialog').last()
  const button = (name: string | RegExp) => panel.getByRole('button', { name })
  const account = panel.locator('#debts')
  const schedule = panel.locator('#payments')
  const save = async (text: string, name = 'שמור') => {
    await dialog.getByRole('button', { name }).click()
    await notice(panel, text)
    await expect(dialog).toBeHidden()
  }
  return {
    dialog,
    async open(name: string) {
      await openTrainee(panel, name)
      await unfold(panel, 'לוח תשלומים')
      await unfold(panel, 'מצב כספי')
    },
    /** `what`: the answers to "על מה?", or another category. */
    async charge(amount: number, ...what: (string | RegExp)[]) {
      await button('הוסף חיוב').click()
      await dialog.getByLabel('סכום (₪)').fill(`${amount}`)
      for (const one of what)
        await dialog
          .getByRole('button', { name: one })
          .or(dialog.getByRole('radio', { name: one }))
          .click()
      await save('✓ חיוב נוסף')
    },
    /** Without `what`, the window already proposes the right answer. */
    async pay(amount: number, what?: string | RegExp) {
      await button('הוסף תשלום').click()
      await dialog.getByLabel('סכום ששולם (₪)').fill(`${amount}`)
      if (what) await dialog.getByRole('radio', { name: what }).click()
      await save('✓ תשלום נוסף')
    },
    async receipt(amount: number, what?: string | RegExp) {
      await unfold(panel, 'קבלות')
      await button('+ הנפק קבלה').click()
      await dialog.getByLabel('סכום (₪) *').fill(`${amount}`)
      await dialog.getByLabel('תיאור השירות *').fill('ליווי')
      if (what) await dialog.getByRole('radio', { name: what }).click()
      const paper = panel.waitForEvent('popup')
      await dialog.getByRole('button', { name: 'הנפק והדפס' }).click()
      await (await paper).close()
      await expect(dialog).toBeHidden()
    },
    /** Marks the first month that isn't paid. */
    async mark(answer?: string) {
      await schedule.getByRole('button', { name: 'סמן שולם' }).first().click()
      if (answer) await dialog.getByRole('button', { name: answer }).click()
      await notice(panel, 'סומן ✓')
    },
    async owes(sum: string, paid: number) {
      await expect(schedule).toContainText(new RegExp(`(^|\\D)${paid}/\\d+ שולמו`))
      await expect(account.locator('.key-figures').first()).toContainText(`${sum} ₪יתרת חוב`)
      await expect(account).not.toContainText('זכות')
    },
  }
}

test('charges and payments of ordinary months add up, whoever forgot to mark what', async ({
  panelOf,
  sql,
}) => {
  const now = monthFrom(0)
  const last = monthFrom(-1)
  const monthly = 'ליווי חודשי'
  await begin(sql, 'גל דיווח', monthly, 850, [monthFrom(-4), monthFrom(-3), monthFrom(-2), last])
  await sql`insert into client_debt_transactions (client_email, coach_email, type, status, category, amount)
    select email, coach_email, 'payment', 'pending', 'ביט', 850 from clients, generate_series(1, 4) where name = 'גל דיווח'`
  await begin(sql, 'דן מראש', monthly, 850, [monthFrom(-2), last])
  await begin(sql, 'טל כפול', monthly, 850, [last, now])
  await begin(sql, 'שי באיחור', monthly, 850, [last, now])
  await begin(sql, 'מור נעליים', monthly, 400, [now])
  const panel = await panelOf('senior')
  const coach = coachOn(panel)

  // Four reported months are approved and never marked. Then come equipment and a renewal.
  await coach.open('גל דיווח')
  for (const left of [3, 2, 1, 0]) {
    await panel.getByRole('button', { name: '✓ אשר' }).first().click()
    await expect(panel.getByRole('button', { name: '✓ אשר' })).toHaveCount(left)
  }
  await coach.owes('0', 4)
  await coach.charge(300, 'ציוד')
  await renew(sql, 'גל דיווח')
  await panel.reload()
  await coach.open('גל דיווח')
  await coach.owes('1,150', 4)

  // The next month is charged a week before the renewal. The month before was paid in cash, and nobody wrote it down.
  await sql`update clients set auto_renew = false`
  await coach.open('דן מראש')
  await coach.mark()
  await coach.charge(850, 'התקופה הבאה')
  await renew(sql, 'דן מראש')
  await panel.reload()
  await coach.open('דן מראש')
  await coach.mark()
  await coach.owes('0', 2)
  await expect(panel.locator('#payments')).toContainText('חודש קודם אחד לא סומן')

  // Two months are charged at once.
  await coach.open('טל כפול')
  await coach.charge(1700, nameOf(last), nameOf(now))
  await coach.owes('1,700', 0)
  await coach.mark()
  await coach.owes('850', 1)
  await panel.getByText('חודש קודם אחד לא סומן').click()
  await coach.mark()
  await coach.owes('0', 2)

  // Last month is charged and paid now, and this month is still open.
  await coach.open('שי באיחור')
  await coach.charge(850, nameOf(last))
  await coach.pay(850)
  await coach.owes('0', 1)

  // Shoes are charged under the category of the coaching, and cost as much as a month.
  await coach.open('מור נעליים')
  await coach.charge(400, 'משהו אחר')
  await coach.mark()
  await coach.owes('400', 1)
})

test('money that comes early, late, in parts or for several things pays the right months', async ({
  panelOf,
  sql,
}) => {
  const now = monthFrom(0)
  await begin(sql, 'רון חצי', 'ליווי חצי שנה', 650, [now])
  await begin(sql, 'נעם תקופה', 'ליווי חצי שנה', 300, [monthFrom(-1)])
  await begin(sql, 'ים הנחה', 'ליווי 3 חודשים', 666.67, [monthFrom(-1)])
  await begin(sql, 'עדן מוקדם', 'ליווי חודשי', 800, [monthFrom(-2)])
  await begin(sql, 'אור יום', 'ליווי 3 חודשים', 800, [currentDay()])
  await begin(sql, 'בר סכומים', 'ליווי 3 חודשים', 800, [monthFrom(-2)])
  await begin(sql, 'חן חולצה', 'ליווי 3 חודשים', 800, [now])
  const panel = await panelOf('senior')
  const coach = coachOn(panel)

  // Half a year is paid at once, with a receipt.
  await coach.open('רון חצי')
  await coach.receipt(3900)
  await coach.owes('0', 6)
  expect(await incomeOf(sql, 'רון חצי')).toBe(3900)

  // The whole half year is charged at a lower price with one press, and paid.
  await coach.open('נעם תקופה')
  await coach.charge(1500, 'כל התקופה · 6 חודשים')
  await coach.owes('1,500', 0)
  await coach.pay(1500)
  await coach.owes('0', 6)

  // Two of three months are charged at a lower price, and paid.
  await coach.open('ים הנחה')
  await coach.charge(1300, nameOf(monthFrom(-1)), nameOf(now))
  await coach.pay(1300)
  await coach.owes('0', 2)

  // Three months are paid ahead. Each of the next ones is paid when it begins.
  await coach.open('עדן מוקדם')
  await coach.receipt(2400, 'מה שפתוח')
  for (const day of [monthFrom(-1), now])
    await sql`update clients set coaching_start = ${day}, coaching_end = ${addMonths(day, 1)}, periods = periods + 1 where name = 'עדן מוקדם'`
  await panel.reload()
  await coach.owes('0', 3)
  expect(await incomeOf(sql, 'עדן מוקדם')).toBe(2400)

  // Two months are paid on the first day, and both are marked.
  await coach.open('אור יום')
  await coach.receipt(1600, 'מה שפתוח')
  await coach.mark('כן, הכול כבר רשום')
  await coach.owes('0', 2)
  expect(await incomeOf(sql, 'אור יום')).toBe(1600)

  // Three months are paid with 900, 700 and 800 shekels.
  await coach.open('בר סכומים')
  await coach.receipt(900, 'מה שפתוח')
  await coach.receipt(700)
  await coach.receipt(800)
  await coach.owes('0', 3)
  expect(await incomeOf(sql, 'בר סכומים')).toBe(2400)

  // A month and a charged shirt are paid together.
  await coach.open('חן חולצה')
  await coach.charge(150, 'ציוד')
  await coach.pay(950)
  await coach.owes('0', 1)
  await panel.locator('#payments').getByRole('button', { name: 'בלי קבלה' }).click()
  const paper = panel.waitForEvent('popup')
  await panel.getByRole('dialog').getByRole('button', { name: 'הנפק והדפס' }).click()
  await (await paper).close()
  await coach.owes('0', 1)
  expect(await incomeOf(sql, 'חן חולצה')).toBe(950)
})

test('what was charged twice, too high, or not at all can be put right', async ({ panelOf, sql }) => {
  await begin(sql, 'לי פעמיים', 'ליווי חודשי', 800, [monthFrom(0)])
  await begin(sql, 'גיא חידוש', 'ליווי חודשי', 800, [monthFrom(-1)])
  await begin(sql, 'נגה איפוס', 'ליווי 3 חודשים', 800, [monthFrom(-1)])
  const panel = await panelOf('senior')
  const coach = coachOn(panel)
  const { dialog } = coach

  // A charge is written twice, paid once, and deleted once.
  await coach.open('לי פעמיים')
  await coach.mark()
  await coach.charge(300, 'ציוד')
  await panel.addLocatorHandler(dialog.getByText('סכום זהה נרשם לפני דקה'), () =>
    dialog.getByRole('button', { name: 'כן, שמור' }).click(),
  )
  await coach.charge(300, 'ציוד')
  await coach.pay(300, 'מה שפתוח')
  await panel.getByRole('button', { name: '📋 הצג פירוט' }).click()
  const charge = dialog.getByRole('listitem').filter({ hasText: 'ציוד' }).first()
  await charge.getByRole('button', { name: 'מחק תנועה' }).click()
  await dialog.getByRole('button', { name: 'מחק' }).click()
  await notice(panel, '✓ נמחק')
  await panel.keyboard.press('Escape')
  await coach.owes('0', 1)

  // A discount replaces the charge that the renewal has written.
  await renew(sql, 'גיא חידוש')
  await coach.open('גיא חידוש')
  await coach.owes('800', 0)
  await coach.charge(700, /במקום 800 ₪/)
  await coach.owes('700', 0)

  // A debt is written off, and then paid after all. The next month is asked for as usual.
  await coach.open('נגה איפוס')
  await coach.charge(800, nameOf(monthFrom(-1)))
  await panel.getByRole('button', { name: '↺ אפס חוב' }).click()
  await dialog.getByRole('button', { name: 'אפס חוב' }).click()
  await notice(panel, '✓ החוב אופס')
  await expect(panel.locator('#payments')).toContainText('לא לגבייה')
  await coach.receipt(800, /^החוב שאופס ב-/)
  await panel.getByRole('button', { name: 'הוסף תשלום' }).click()
  await expect(dialog.getByRole('radio', { name: 'משהו חדש' })).toBeVisible()
  await expect(dialog.getByRole('radio', { name: /^החוב שאופס ב-/ })).toBeHidden()
  await panel.keyboard.press('Escape')
  await coach.owes('0', 0)
  // The coach presses the month that nobody asks for, and is warned. Marked after all, it is paid.
  await panel.locator('#payments').getByRole('button', { name: 'סמן שולם' }).first().click()
  await expect(dialog).toContainText('החודש הזה לא לגבייה. שולם בכל זאת?')
  await dialog.getByRole('button', { name: 'לא', exact: true }).click()
  await coach.owes('0', 0)
  await coach.mark('כן, שולם')
  await coach.owes('0', 1)

  // A punch card is bought and paid beside the coaching. The month costs what it costs.
  await begin(sql, 'תמר סטודיו', 'ליווי חודשי', 800, [monthFrom(0)], galit)
  await sql`insert into studio_packages ${sql({ owner_email: galit, name: 'כרטיסיית קיץ', kind: 'sessions', sessions: 10, price: 500 })}`
  const owner = await panelOf('studio-owner')
  const studio = coachOn(owner)
  await studio.open('תמר סטודיו')
  await owner.getByRole('button', { name: 'חבילה / חידוש' }).click()
  const card = studio.dialog.getByRole('listitem').filter({ hasText: 'כרטיסיית קיץ' })
  await card.getByRole('button', { name: 'החל' }).click()
  await studio.dialog.getByRole('button', { name: 'החל, שולם' }).click()
  await notice(owner, 'החבילה הוחלה ✓')
  await studio.owes('0', 0)
  await studio.mark()
  await studio.owes('0', 1)
  expect(await incomeOf(sql, 'תמר סטודיו')).toBe(1300)
})
