/**
 * Lives through a year of honest people, and compares what they are asked for with a ledger of its own, which knows nothing of
 * the database's procedures: it adds up what was agreed and subtracts what was paid. `YEARS=300 SEED=7` tries more and others.
 */
import { expect, test } from 'vitest'
import { addDays, addMonths } from '../domain/calendar.ts'
import { clockOf } from '../tests/clock.ts'
import { smallWorld } from '../tests/database.ts'
import { coach } from '../tests/people.ts'
import { randomOf } from '../tests/random.ts'

const YEARS = Number(process.env.YEARS ?? 100)
const SEED = Number(process.env.SEED ?? 1)

const FIRST = '2027-01-04'
const LAST = '2028-01-04'

/** A month after 31 January is 28 February. */
function monthsAfter(day: string, months: number): string {
  const rolled = addMonths(day, months)
  return rolled.endsWith(day.slice(-2)) ? rolled : addDays(rolled, -Number(rolled.slice(-2)))
}

/** Something that was agreed, and the day from which it is to be paid. */
interface Sold {
  price: number
  due: string
  /** The first day of a month of coaching. */
  begins?: string | undefined
}

const db = await smallWorld()
const goTo = await clockOf(db.sql)
const ask = (question: string, ...values: unknown[]) =>
  db.as(
    coach,
    async (sql) => (await sql.unsafe(`select ${question} as answer`, values as string[]))[0]!.answer,
  )

const [{ id: punchCard }] =
  (await db.sql`insert into studio_packages (owner_email, name, kind, sessions, price)
  values (${coach}, 'כרטיסייה', 'sessions', 10, 500) returning id::int`) as never as [{ id: number }]

class Person {
  readonly random: () => number
  readonly email: string
  /** The months of the plan, and the price of one. */
  readonly length: number
  price: number
  /** Renews by itself. Otherwise, the coach enters each new period. */
  readonly isAutomatic: boolean
  /** How the coach records what this person pays. */
  readonly habit: string
  readonly sold: Sold[] = []
  paid = 0
  /** The first day of the next period, and how many of the months to come the coach has charged before. */
  next: string
  charged = 0
  readonly story: string[] = []

  constructor(place: number) {
    this.random = randomOf(SEED * 100_003 + place)
    this.email = `person-${place}@example.test`
    this.length = this.one([1, 1, 3, 6])
    this.price = this.one([400, 550, 666.67, 800, 850])
    this.isAutomatic = this.chance(0.6)
    this.habit = this.one(['mark', 'payment', 'receipt', 'report'])
    this.next = addDays(FIRST, Math.floor(this.random() * 25))
  }

  chance(share: number): boolean {
    return this.random() < share
  }

  one<T>(some: readonly T[]): T {
    return some[Math.floor(this.random() * some.length)]!
  }

  /** What the person has to pay on this day. Below 0, they have paid ahead. */
  owes(day: string): number {
    const due = this.sold.filter((one) => one.due <= day).reduce((sum, { price }) => sum + price, 0)
    return Math.round((due - this.paid) * 100) / 100
  }

  /** Enters a new period in the ledger. A renewal asks for all of its months at once. */
  begin(day: string): void {
    const isRenewal = this.isAutomatic && this.sold.length > 0
    for (let place = 0; place < this.length; place++) {
      const begins = monthsAfter(day, place)
      this.sold.push({ price: this.charged > 0 ? 0 : this.price, begins, due: isRenewal ? day : begins })
      this.charged--
    }
    this.charged = Math.max(this.charged, 0)
    this.settle(day)
    // The nightly job renews on the day after the last one.
    this.next = addDays(monthsAfter(day, this.length), this.isAutomatic ? 1 : 0)
  }

  pay(amount: number, day: string): void {
    this.paid += amount
    this.settle(day)
  }

  /** Who has paid for everything that is left of the period has paid for these months, and has no credit for other things. */
  settle(day: string): void {
    const ahead = this.sold.filter(({ due }) => due > day)
    if (this.owes(day) + ahead.reduce((sum, { price }) => sum + price, 0) <= 1)
      for (const month of ahead) month.due = day
  }
}

const plans: Record<number, string> = { 1: 'ליווי חודשי', 3: 'ליווי 3 חודשים', 6: 'ליווי חצי שנה' }

async function renewByHand(person: Person, day: string): Promise<void> {
  const { email, length, price, isAutomatic } = person
  const period = { coaching_start: day, coaching_end: monthsAfter(day, length) }
  const plan = {
    plan_type: plans[length]!,
    subscription_price: price,
    client_type: 'coaching',
    auto_renew: isAutomatic,
  }
  if (person.sold.length) await db.sql`update clients set ${db.sql(period)} where email = ${email}`
  else await db.sql`insert into clients ${db.sql({ email, coach_email: coach, ...plan, ...period })}`
}

const charge = ({ email }: Person, amount: number, for_months: number[] | null) =>
  db.as(coach, (sql) => {
    const row = {
      client_email: email,
      coach_email: coach,
      type: 'charge',
      category: 'מנוי',
      amount,
      for_months,
    }
    return sql`insert into client_debt_transactions ${sql(row)}`
  })

/** The coach records money in the way that this person's money is recorded. */
async function record({ email, habit }: Person, amount: number): Promise<void> {
  if (habit === 'receipt') await ask("(issue_receipt($1, $2, 'ליווי', '2027-01-01')).id", email, amount)
  else if (habit === 'report') {
    const row = { client_email: email, coach_email: coach, type: 'payment', status: 'pending', amount }
    const [told] = await db.as(
      email,
      (sql) => sql`insert into client_debt_transactions ${sql(row)} returning id`,
    )
    await ask("(decide_claim($1, 'approved')).id", told!.id)
  } else await ask('(add_payment($1, $2)).id', email, amount)
}

/** Somebody pays an open month in cash. The coach marks it, and says how much of its price was recorded before. */
async function payMonth(person: Person, day: string): Promise<void> {
  const [month] = await db.sql`
    select id, amount::float8 from client_payments
    where client_email = ${person.email} and not paid and not is_dropped and period_start <= ${day} order by period_start limit 1`
  if (!month) return
  const leftOver = await ask('(select left_over::float8 from client_money($1))', person.email)
  const now = leftOver >= 1 ? Math.max(0, month.amount - leftOver) : month.amount
  person.pay(now, day)
  person.story.push(`pays ${now} for a month, and the coach marks it`)
  await ask('mark_payment_paid($1, null, $2)', month.id, now)
}

/** The coach enters something wrong, and undoes it. */
async function mistake({ email, random, story, price, charged }: Person, day: string): Promise<void> {
  const [month] = await db.sql`
    select id::int from client_payments
    where client_email = ${email} and not paid and not is_dropped and charge_id is null and period_start <= ${day} limit 1`
  const kind = Math.floor(random() * 4)
  const amount = [price, 2 * price, 130][Math.floor(random() * 3)]!
  if (kind === 0) {
    story.push(`a payment of ${amount} is entered and deleted`)
    const id = await ask('(add_payment($1, $2)).id', email, amount)
    await db.as(coach, (sql) => sql`delete from client_debt_transactions where id = ${id}`)
  } else if (kind === 1) {
    story.push(`a receipt over ${amount} is issued and cancelled`)
    await ask("cancel_receipt((issue_receipt($1, $2, 'ליווי', '2027-01-01')).id)", email, amount)
  } else if (kind === 2 && month) {
    story.push('a month is marked, and the mark taken back')
    await ask('mark_payment_paid($1)', month.id)
    await ask('unmark_payment_paid($1)', month.id)
  } else {
    story.push(`${amount} are charged, and the charge deleted`)
    const forMonths = [null, [], month && !charged ? [month.id] : null][Math.floor(random() * 3)]
    const row = { client_email: email, coach_email: coach, type: 'charge', amount, for_months: forMonths }
    const [wrong] = await db.as(
      coach,
      (sql) => sql`insert into client_debt_transactions ${sql(row)} returning id`,
    )
    // A credit has paid the month: the coach has to take its mark back first.
    if (forMonths?.length) await ask('unmark_payment_paid($1)', month!.id)
    await db.as(coach, (sql) => sql`delete from client_debt_transactions where id = ${wrong!.id}`)
  }
}

/** Something that happens to a person on this day. */
async function live(person: Person, day: string): Promise<void> {
  const { email, price, story } = person
  const owes = person.owes(day)
  const last = person.sold.findLast(({ begins = '9999' }) => begins <= day)
  if (person.chance(0.15)) {
    const sum = person.one([60, 150, 300, 420])
    const isPaid = person.chance(0.5)
    story.push(`buys something for ${sum}${isPaid ? ' and pays' : ''}`)
    person.sold.push({ price: sum, due: day })
    if (isPaid) person.paid += sum
    await (isPaid
      ? ask("(add_payment($1, $2, p_charge_as => 'new')).id", email, sum)
      : charge(person, sum, null))
  } else if (person.chance(0.1) && last?.price) {
    last.price = Math.round(last.price * 0.9)
    story.push(`pays only ${last.price} for ${last.begins}`)
    const [month] =
      await db.sql`select id::int from client_payments where client_email = ${email} and period_start = ${last.begins!}`
    await charge(person, last.price, [month!.id])
  } else if (person.chance(0.1) && !person.charged && person.next > day) {
    person.charged = person.one([1, 1, 2, person.length])
    const sum = Math.round(person.charged * price * 100) / 100
    story.push(`is charged ${sum} for ${person.charged} months of the next period`)
    person.sold.push({ price: sum, due: day })
    await charge(person, sum, [])
  } else if (person.chance(0.1)) await mistake(person, day)
  else if (owes === 0 && !person.charged && person.chance(0.08)) {
    // Everything so far is paid, so a new price counts for what is left of the period.
    person.price = person.one([450, 600, 900])
    story.push(`pays ${person.price} a month from now on`)
    for (const month of person.sold) if (month.due > day && month.price) month.price = person.price
    await db.sql`update clients set subscription_price = ${person.price} where email = ${email}`
  } else if (owes >= 1 && person.chance(0.05)) {
    // What is charged is written off, also for the next period. Months that nobody has charged stay open.
    const debt = await ask('(select balance::float8 from client_money($1))', email)
    if (debt <= 0) return
    await ask('reset_debt($1, $2)', email, debt)
    story.push(`${debt} are written off`)
    person.paid += debt
    person.charged = 0
    for (const month of person.sold) month.begins = undefined // nobody gives a discount for them any more
  } else if (person.chance(0.05)) {
    const isPaid = person.chance(0.5)
    story.push(`buys a punch card for 500${isPaid ? ' and pays' : ''}`)
    person.sold.push({ price: 500, due: day })
    if (isPaid) person.paid += 500
    await ask('(select sessions_remaining from give_package($1, $2, $3))', email, punchCard, isPaid)
  } else if (owes >= 1 && person.habit === 'mark' && person.chance(0.8)) await payMonth(person, day)
  else if (owes >= 1 || person.chance(0.15)) {
    const sum =
      owes < 1
        ? price * person.one([1, 2, 3])
        : person.one([owes, owes, owes, owes * 0.4, owes + 50, owes + price])
    const amount = Math.round(sum * 100) / 100
    story.push(`pays ${amount} by ${person.habit}`)
    person.pay(amount, day)
    await record(person, amount)
  }
}

test(`nobody is asked for a wrong sum in ${YEARS} invented years`, async () => {
  const people = Array.from({ length: YEARS }, (_, place) => new Person(place))
  for (let day = FIRST; day < LAST; day = addDays(day, 1)) {
    await goTo(day)
    expect(await db.sql`select failed from run_auto_renewals()`).toEqual([{ failed: null }])
    await Promise.all(
      people.map(async (person) => {
        const seen = person.story.push(day)
        if (person.next === day) {
          if (!person.isAutomatic || !person.sold.length) await renewByHand(person, day)
          person.begin(day)
          person.story.push(`begins ${person.length} months of ${person.price}`)
        } else if (person.sold.length && person.chance(0.05)) await live(person, day)
        if (seen === person.story.length) person.story.pop()
      }),
    )
    const rows = await db.sql`
      select client_email, balance::float8, open_months::float8, exists (
        select from client_payments m where (m.client_email, m.coach_email) = (a.client_email, a.coach_email)
          and not paid and not is_dropped and amount > 0 and period_start <= ${day}) as has_open
      from private.accounts(${people.map(({ email }) => email)}) a`
    const accounts = new Map(rows.map((row) => [row.client_email, row]))
    for (const person of people) {
      const { balance = 0, open_months = 0, has_open } = accounts.get(person.email) ?? {}
      const asked = Math.max(balance, 0) + open_months
      const right = Math.max(person.owes(day), 0)
      const told = `${person.email}, ${day}:\n${person.story.join('\n')}`
      if (Math.abs(asked - right) >= 2) expect.fail(`asked for ${asked}, but owes ${right}: ${told}`)
      if (balance < 0 && has_open) expect.fail(`reads a credit while a month is open: ${told}`)
    }
  }
}, 120_000)
