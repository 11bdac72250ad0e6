/**
 * Lives through a year of honest people, and of coaches who make mistakes and take them back at any later time. Compares what
 * people are asked for with a ledger of its own (`tests/ledger.ts`). `YEARS=300 SEED=7` tries more and others.
 */
import { expect, test } from 'vitest'
import { addDays, addMonths } from '../domain/calendar.ts'
import { clockOf } from '../tests/clock.ts'
import { smallWorld } from '../tests/database.ts'
import { type Charge, Ledger, type Month, type Payment } from '../tests/ledger.ts'
import { coach, otherCoach, owner } from '../tests/people.ts'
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

/** Something that the coach has entered, and can take back at any later time. */
interface Entry {
  what: string
  takeBack(day: string): Promise<unknown>
}

const db = await smallWorld()
const goTo = await clockOf(db.sql)
await db.sql.unsafe(`create view shown_months as
  select * from client_payments where hidden_by is null and coach_email = '${coach}'`)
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
  readonly ledger = new Ledger()
  readonly entries: Entry[] = []
  /** The day on which the next period is entered, and its first day: the nightly job renews on the day after the last one. */
  next: string
  from: string
  /** The first day of the present period. */
  start = ''
  /** The coach has entered something wrong, and corrects it on a later day. Until then, nobody knows what is right. */
  mistake: { until: string; correct(): Promise<unknown> } | null = null
  /** When that was last. Money that is left over then pays open months in the next night. */
  corrected = ''
  readonly story: string[] = []
  /** The coach has taken a mark back: the month stays open, also beside a credit. */
  hasOpenMark = false

  constructor(place: number) {
    this.random = randomOf(SEED * 100_003 + place)
    this.email = `person-${place}@example.test`
    this.length = this.one([1, 1, 3, 6])
    this.price = this.one([400, 550, 666.67, 800, 850])
    this.isAutomatic = this.chance(0.6)
    this.habit = this.one(['mark', 'payment', 'receipt', 'report'])
    this.next = this.from = addDays(FIRST, Math.floor(this.random() * 25))
  }

  chance(share: number): boolean {
    return this.random() < share
  }

  one<T>(some: readonly T[]): T {
    return some[Math.floor(this.random() * some.length)]!
  }

  /** Tells what happens, and remembers how it is taken back. */
  enter(what: string, takeBack: Entry['takeBack']): void {
    this.story.push(what)
    this.entries.push({ what, takeBack })
  }

  async unpay(payment: Payment, day: string): Promise<void> {
    const paid = await paidOf(this.email)
    this.ledger.unpay(payment, day, (month) => paid(month) !== undefined)
    // Nobody charges this month any more, and now other money has paid it, by the plan.
    for (const month of this.ledger.months)
      if (month.isLoose && paid(month) === month.list) month.price = month.list
  }

  /** A new period begins. A renewal asks for all of its months at once. */
  async begin(day: string): Promise<void> {
    const { ledger, length, price, email, from } = this
    const starts = Array.from({ length }, (_, place) => monthsAfter(from, place))
    const renewal = ledger.begin(day, starts, price, this.isAutomatic && ledger.months.length > 0)
    this.start = from
    this.from = monthsAfter(from, length)
    this.next = addDays(this.from, this.isAutomatic ? 1 : 0)
    this.story.push(`begins ${length} months of ${price}`)
    if (!renewal) return
    const [row] = await db.sql`
      select id::int from client_debt_transactions
      where client_email = ${email} and txn_date = ${day} and origin = 'renewal'`
    this.entries.push({
      what: `the renewal of ${day}`,
      takeBack: async (today) => {
        // It goes if a wrong start takes the renewal back. Its months are then asked for one by one.
        const rows = await db.sql`select from client_debt_transactions where id = ${row!.id}`
        return rows.length > 0 && deleteCharge(this, renewal, row!.id, today)
      },
    })
  }
}

const change = (email: string, row: object) =>
  db.sql`update clients set ${db.sql(row as Record<string, string>)} where email = ${email}`
const begin = (email: string, row: object) =>
  db.sql`update clients set periods = periods + 1, ${db.sql(row as Record<string, string>)} where email = ${email}`
/** Takes the last renewal back: the form shows the period before it again, and the coach may correct its dates. */
async function goBack(email: string, dates: object = {}) {
  const [row] = await db.sql`
    select periods - 1 as periods, earlier_period as earlier from clients where email = ${email}`
  const { coaching_start, coaching_end, plan_type, subscription_price } = row!.earlier
  return change(email, {
    periods: row!.periods,
    coaching_start,
    coaching_end,
    plan_type,
    subscription_price,
    ...dates,
  })
}

/** The coach mistypes something, and corrects it within two weeks. That must change nothing. */
async function mistype(person: Person, day: string): Promise<void> {
  const { email, start, length, price, story } = person
  if (!start) return
  const until = addDays(day, person.one([0, 1, 5, 13]))
  const isNear = (other: string) => other > day && other <= addDays(until, 1)
  if (isNear(person.next) || person.ledger.months.some(({ begins }) => isNear(begins))) return
  const end = monthsAfter(start, length)
  const mistakes: [string, () => Promise<unknown>, () => Promise<unknown>][] = [
    [
      'start',
      () => change(email, { coaching_start: addDays(start, person.one([-60, -20, -3, 4, 16, 31, 90])) }),
      () => change(email, { coaching_start: start }),
    ],
    [
      'plan',
      () => change(email, { plan_type: plans[person.one([1, 3, 6])]! }),
      () => change(email, { plan_type: plans[length]! }),
    ],
    [
      'price',
      () => change(email, { subscription_price: Math.round(price / 10) }),
      async () => {
        await change(email, { subscription_price: price })
        await ask('reprice_paid_months($1, $2)', email, Math.round(price / 10))
      },
    ],
    [
      'renewal',
      () => begin(email, { coaching_start: day, coaching_end: monthsAfter(day, length) }),
      () => goBack(email),
    ],
    [
      'end', // the form switches off the automatic renewal with it
      () => change(email, { coaching_end: day, auto_renew: false }),
      () => change(email, { coaching_end: end, auto_renew: person.isAutomatic }),
    ],
    [
      'coach',
      () => db.as(owner, (sql) => sql`update clients set coach_email = ${otherCoach} where email = ${email}`),
      () => db.as(owner, (sql) => sql`update clients set coach_email = ${coach} where email = ${email}`),
    ],
  ]
  const [what, mistake, correct] = person.one(mistakes)
  if (what === 'renewal' && day < addDays(start, 14)) return
  story.push(`a wrong ${what} is entered until ${until}`)
  await mistake()
  person.mistake = { until, correct }
  if (until === day) await correctMistake(person, day)
}

/** The first start is typed too early. So a night soon renews the coaching, and then the coach corrects the start. */
async function mistypeFirst(person: Person, day: string): Promise<void> {
  const { email, length, story } = person
  const wrong = addDays(monthsAfter(day, -length), person.one([1, 3, 5]))
  const ends = addDays(day, person.one([1, 2, 4]))
  await change(email, { coaching_start: wrong, coaching_end: ends })
  const until = addDays(ends, person.one([1, 2, 9]))
  story.push(`but the start is entered as ${wrong}, until ${until}`)
  const correct = () => goBack(email, { coaching_start: day, coaching_end: monthsAfter(day, length) })
  person.mistake = { until, correct }
}

async function correctMistake(person: Person, day: string): Promise<void> {
  person.story.push('… and corrected')
  await person.mistake!.correct()
  person.mistake = null
  person.corrected = day
  // What a renewal has charged at once may be asked for month by month afterwards.
  const rows = await db.sql`
    select period_start::text as begins, paid from shown_months m
    where client_email = ${person.email}
      and not exists (select from client_debt_transactions where id = charge_id and origin is distinct from 'month')`
  const uncharged = new Map(rows.map(({ begins, paid }) => [begins, paid]))
  for (const month of person.ledger.months)
    if (month.charge?.isRenewal && uncharged.has(month.begins)) {
      month.charge = undefined
      if (!uncharged.get(month.begins)) month.due = month.begins
    }
  // A charge for the next period may stay in two parts.
  const waiting = await db.sql`
    select amount::float8 from client_debt_transactions
    where client_email = ${person.email} and type = 'charge' and for_months = '{}' and written_off is null order by id`
  for (const [place, entered] of person.ledger.waiting().entries()) {
    const rest = entered.amount - (waiting[place]?.amount ?? entered.amount)
    if (rest < 1) continue
    entered.amount -= rest
    person.ledger.charges.push({ ...entered, amount: rest })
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
  if (person.ledger.months.length)
    await db.sql`update clients set periods = periods + 1, ${db.sql(period)} where email = ${email}`
  else await db.sql`insert into clients ${db.sql({ email, coach_email: coach, ...plan, ...period })}`
}

/** Returns for how much a month is marked as paid, as the coach sees it. */
async function paidOf(email: string): Promise<(month: Month) => number | undefined> {
  const rows = await db.sql`
    select period_start::text as begins, amount::float8 from shown_months where client_email = ${email} and paid`
  const paid = new Map(rows.map(({ begins, amount }) => [begins, amount]))
  return ({ begins }) => paid.get(begins)
}

const remove = (id: unknown) =>
  db.as(coach, (sql) => sql`delete from client_debt_transactions where id = ${id as number}`)

/** The coach charges something: for months (their ids), for the next period (none), or for something else (null). */
async function charge(person: Person, day: string, amount: number, months: Month[] | null): Promise<Charge> {
  const { email, ledger } = person
  const rows = await db.sql`
    select id::int from shown_months where client_email = ${email} and period_start = any (${(months ?? []).map(({ begins }) => begins)}::date[])`
  const row = {
    client_email: email,
    coach_email: coach,
    type: 'charge',
    category: 'מנוי',
    amount,
    for_months: months && rows.map(({ id }) => id),
  }
  const [{ id }] = (await db.as(
    coach,
    (sql) => sql`insert into client_debt_transactions ${sql(row)} returning id::int`,
  )) as never as [{ id: number }]
  const entered: Charge = { day, amount, waits: months?.length === 0 }
  if (months?.length) ledger.charge(entered, months)
  else ledger.charges.push(entered)
  const what = months ? (months.length ? `for ${months[0]!.begins}` : 'for the next period') : ''
  person.enter(`is charged ${amount} ${what}`, (today) => deleteCharge(person, entered, id, today))
  return entered
}

/** Returns false if nothing happens: another charge asks for all of its months, or all are paid, and stay so. */
async function deleteCharge(person: Person, charge: Charge, id: number, day: string): Promise<boolean> {
  const { email, ledger } = person
  const isPaid = await paidOf(email)
  const isDeleted = await remove(id).then(
    ({ count }) => count > 0,
    (error) => !error.message.includes('בטל קודם את הסימון') && Promise.reject(error),
  )
  // Another charge may wait for the months.
  const isDone =
    Math.abs(charge.amount) < 0.01 &&
    ledger.months.every((month) => month.charge !== charge || isPaid(month) !== undefined)
  if (isDone && !ledger.waiting().length) expect(isDeleted, 'whether the charge is deleted').toBe(false)
  if (!isDone) expect(isDeleted, 'whether the charge is deleted').toBe(true)
  if (isDeleted) {
    ledger.uncharge(charge, (month) => isPaid(month) !== undefined)
    ledger.settle(day, ledger.months)
  }
  return isDeleted
}

/** The coach issues a receipt for a payment that is recorded. */
async function prove(person: Person, payment: Payment, id: number): Promise<void> {
  const receipt = "(issue_receipt($1, $2, 'ליווי', '2027-01-01', p_payments => array[$3::bigint])).id"
  const number = await ask(receipt, person.email, payment.amount, id)
  payment.isProven = true
  person.enter(`a receipt is issued for the payment of ${payment.amount}`, (day) =>
    disprove(person, payment, number, day),
  )
}

/** The coach cancels a receipt. If its payment was deleted before, both are now as if they had never been. */
async function disprove(person: Person, payment: Payment, id: number, day: string): Promise<void> {
  await ask('cancel_receipt($1)', id)
  payment.isProven = false
  if (!person.ledger.payments.includes(payment)) await person.unpay(payment, day)
}

/** The coach cancels a receipt, or deletes its payment from the account. Afterwards, the other one changes nothing. */
async function cancelReceipt(person: Person, payment: Payment, id: number): Promise<void> {
  const rows = await db.sql`select id::int from client_debt_transactions where receipt_id = ${id}`
  if (person.chance(0.3)) {
    payment.isProven = true
    await remove(rows[0]!.id)
    person.enter('the receipt of a deleted payment is cancelled', (day) => disprove(person, payment, id, day))
  } else {
    await ask('cancel_receipt($1)', id)
    person.enter('the payment of a cancelled receipt is deleted', () => remove(rows[0]!.id))
  }
}

/** The coach records money in the way that this person's money is recorded. It may be for something that nobody has charged. */
async function pay(person: Person, day: string, amount: number, isForNew = false): Promise<void> {
  const { email, habit, ledger } = person
  const sold = isForNew ? { day, amount } : undefined
  const payment = ledger.pay(amount, day, sold)
  const as = isForNew ? 'new' : null
  let takeBack: () => Promise<unknown>
  if (habit === 'receipt') {
    const receipt = "(issue_receipt($1, $2, 'ליווי', '2027-01-01', p_charge_as => $3)).id"
    const id = await ask(receipt, email, amount, as)
    takeBack = () => cancelReceipt(person, payment, id)
  } else if (habit === 'report' && !isForNew) {
    const row = { client_email: email, coach_email: coach, type: 'payment', status: 'pending', amount }
    const [told] = await db.as(
      email,
      (sql) => sql`insert into client_debt_transactions ${sql(row)} returning id`,
    )
    await ask("(decide_claim($1, 'approved')).id", told!.id)
    takeBack = () => remove(told!.id)
    if (person.chance(0.3)) await prove(person, payment, told!.id)
  } else {
    const id = await ask('(add_payment($1, $2, p_charge_as => $3)).id', email, amount, as)
    takeBack = () => remove(id)
    if (person.chance(0.3)) await prove(person, payment, id)
  }
  // The coach reads on the card what the payment is for.
  const [stored] = await db.sql`
    select for_months = '{}' as is_for_other from client_debt_transactions
    where client_email = ${email} and type = 'payment' order by id desc limit 1`
  payment.isForOther = !!stored!.is_for_other
  person.enter(`pays ${amount} ${isForNew ? 'for something new' : ''} by ${habit}`, async (today) => {
    await takeBack()
    await person.unpay(payment, today)
  })
}

/** Somebody pays an open month in cash. The coach marks it, and says how much of its price was recorded before. */
async function payMonth(person: Person, day: string): Promise<void> {
  const { email, ledger } = person
  const [month] = await db.sql`
    select id::int, amount::float8 from shown_months
    where client_email = ${email} and not paid and not is_dropped and period_start <= ${day} order by period_start limit 1`
  if (!month) return
  const leftOver = await ask('(select left_over::float8 from client_money($1))', email)
  const now = leftOver >= 1 ? Math.max(0, month.amount - leftOver) : month.amount
  const payment = ledger.pay(now, day)
  await ask('mark_payment_paid($1, null, $2)', month.id, now)
  const receiptOf = async () =>
    (await db.sql`select receipt_id::int as id from shown_months where id = ${month.id} and paid`)[0]?.id
  const receipt = await receiptOf()
  person.enter(`pays ${now} for a month, and the coach marks it`, async (today) => {
    const isMarked = receipt === (await receiptOf())
    // After an earlier payment was taken back, the receipt may have paid another month.
    if (!isMarked) await ask('cancel_receipt($1)', receipt)
    else if (receipt && person.chance(0.3)) {
      await ask('cancel_receipt($1)', receipt)
      // Somebody may have paid the month since then. That mark has a receipt of its own, and stays.
      person.enter(
        'the mark of a month whose receipt is cancelled',
        async () => !(await receiptOf()) && ask('unmark_payment_paid($1)', month.id),
      )
    } else await ask('unmark_payment_paid($1)', month.id)
    person.hasOpenMark ||= isMarked
    await person.unpay(payment, today)
  })
}

interface Row {
  id: number
  begins: string
  amount: number
  charge_id: number | null
  receipt_id: number | null
}

/** Returns one of the person's months for which this is true, as the coach sees it, or undefined. */
async function monthOf(person: Person, condition: string): Promise<[Row, Month] | undefined> {
  const rows = await db.sql.unsafe<Row[]>(
    `select id::int, period_start::text as begins, amount::float8, charge_id::int, receipt_id::int from shown_months
    where client_email = $1 and ${condition} order by id`,
    [person.email],
  )
  const row = person.one(rows)
  return row && [row, person.ledger.months.findLast(({ begins }) => begins === row.begins)!]
}

/** The coach lets a month go that nobody has charged. It is paid for what was paid of it. */
async function drop(person: Person): Promise<void> {
  const [row, month] =
    (await monthOf(
      person,
      'not paid and not is_dropped and charge_id is null and period_start <= clock_day()',
    )) ?? []
  if (!row || !month) return
  const [others] = await db.sql`
    select coalesce(sum(amount), 0)::float8 as need from shown_months
    where client_email = ${person.email} and not paid and not is_dropped
      and (charge_id is not null or period_start < ${row.begins})`
  const leftOver =
    (await ask('(select left_over::float8 from client_money($1))', person.email)) - others!.need
  person.story.push(`the coach lets the month of ${row.begins} go`)
  await ask('drop_months($1)', [row.id])
  person.ledger.drop(month, leftOver < 1 ? 0 : Math.min(row.amount, leftOver))
}

/** The coach presses "paid" at a month that nobody asks for. */
async function markDropped(person: Person, day: string): Promise<void> {
  const [row, month] = (await monthOf(person, 'not paid and is_dropped and amount > 0')) ?? []
  if (!row || !month) return
  const payment = person.ledger.pay(row.amount, day, { day, amount: row.amount })
  payment.afterAll = month
  await ask('mark_payment_paid($1)', row.id)
  person.enter(`the dropped month of ${row.begins} is marked`, async (today) => {
    await ask('unmark_payment_paid($1)', row.id)
    person.hasOpenMark = true // somebody may ask for the month again
    await person.unpay(payment, today)
  })
}

/** The coach takes the mark of a month back that a payment has paid. The money stays, as a credit. */
async function unmark(person: Person): Promise<void> {
  const [row, month] = (await monthOf(person, 'paid and receipt_id is null')) ?? []
  if (!row || !month) return
  person.story.push(`the mark of ${row.begins} is taken back`)
  await ask('unmark_payment_paid($1)', row.id)
  person.hasOpenMark = true
  month.isUnmarked = true
  if (month.charge) return
  month.price = month.isDropped ? 0 : month.list
  month.due = month.begins
}

/** The coach writes off what is charged. */
async function writeOff(person: Person): Promise<void> {
  const { email, ledger } = person
  const debt = await ask('(select balance::float8 from client_money($1))', email)
  if (debt <= 0) return
  const wasPaid = await paidOf(email)
  const unpaid = ledger.months.filter((month) => !wasPaid(month))
  await ask('reset_debt($1, $2)', email, debt)
  const paid = await paidOf(email)
  const written = ledger.writeOff(debt, unpaid, (month) => paid(month) ?? 0)
  const [row] =
    await db.sql`select max(id)::int as id from client_debt_transactions where client_email = ${email}`
  person.enter(`${debt} are written off`, async () => {
    await remove(row!.id)
    ledger.restore(written)
  })
}

/** The coach takes back what they entered last, or at any earlier time. */
async function takeBack({ entries, story, random }: Person, day: string, isLast = false): Promise<void> {
  const place = isLast ? entries.length - 1 : Math.floor(random() * entries.length)
  const [entry] = entries.splice(place, 1)
  if (!entry) return
  story.push(`taken back: ${entry.what}`)
  if ((await entry.takeBack(day)) === false) story.push('… which changes nothing')
}

const correct = (person: Person, day: string): Promise<void> =>
  person.one([takeBack, takeBack, takeBack, takeBack, drop, markDropped, unmark])(person, day)

/** Something that happens to a person on this day. */
async function live(person: Person, day: string): Promise<void> {
  const { price, story, ledger } = person
  const owes = ledger.owes(day)
  const last = ledger.months.findLast(({ begins }) => begins <= day)
  const isWaiting = ledger.waiting().length > 0
  if (person.chance(0.15)) {
    const sum = person.one([60, 150, 300, 420])
    await (person.chance(0.5) ? pay(person, day, sum, true) : charge(person, day, sum, null))
  } else if (person.chance(0.1) && last?.price)
    await charge(person, day, Math.round(last.price * 0.9), [last])
  else if (person.chance(0.1) && !isWaiting && person.next > day) {
    const months = person.one([1, 1, 2, person.length])
    await charge(person, day, Math.round(months * price * 100) / 100, [])
  } else if (owes === 0 && !isWaiting && !person.hasOpenMark && person.chance(0.08)) {
    // Everything so far is paid, so a new price counts for what is left of the period.
    person.price = person.one([450, 600, 900])
    story.push(`pays ${person.price} a month from now on`)
    for (const month of ledger.months.filter(({ due }) => due > day)) {
      month.list = person.price
      if (month.price) month.price = person.price
    }
    await db.sql`update clients set subscription_price = ${person.price} where email = ${person.email}`
  } else if (owes >= 1 && person.chance(owes < 0.2 * price ? 0.5 : 0.05)) await writeOff(person)
  else if (person.chance(0.05)) {
    const isPaid = person.chance(0.5)
    story.push(`buys a punch card for 500${isPaid ? ' and pays' : ''}`)
    ledger.charges.push({ day, amount: 500 })
    if (isPaid) ledger.pay(500, day, undefined, true)
    await ask('(select sessions_remaining from give_package($1, $2, $3))', person.email, punchCard, isPaid)
  } else if (owes >= 1 && person.habit === 'mark' && person.chance(0.8)) await payMonth(person, day)
  else if (owes >= 1 || person.chance(0.15)) {
    const sum =
      owes < 1
        ? price * person.one([1, 2, 3])
        : person.one([owes, owes, owes, owes * 0.4, owes * 0.9, owes + 50, owes + price])
    await pay(person, day, Math.round(sum * 100) / 100)
  } else return
  if (person.chance(0.1)) await takeBack(person, day, true)
}

test(
  `nobody is asked for a wrong sum in ${YEARS} invented years`,
  async () => {
    const people = Array.from({ length: YEARS }, (_, place) => new Person(place))
    const wrong = new Map<Person, string>()
    for (let day = FIRST; day < LAST; day = addDays(day, 1)) {
      await goTo(day)
      const [renewed] = await db.sql`select failed from run_auto_renewals()`
      expect(renewed!.failed).toBeNull()
      const right = people.filter((person) => !wrong.has(person))
      const liveOn = async (person: Person) => {
        const seen = person.story.push(day)
        if (person.mistake && person.mistake.until > day) return void person.story.pop()
        if (person.mistake) await correctMistake(person, day)
        if (person.next === day) {
          if (!person.isAutomatic || !person.ledger.months.length) await renewByHand(person, day)
          const isFirst = !person.ledger.months.length
          await person.begin(day)
          if (isFirst && person.isAutomatic && person.chance(0.2)) await mistypeFirst(person, day)
        } else if (person.ledger.months.length && person.chance(0.05)) await live(person, day)
        else if (person.chance(0.04)) await person.one([correct, mistype])(person, day)
        if (seen === person.story.length) person.story.pop()
      }
      await Promise.all(
        right.map((person) => liveOn(person).catch((error) => wrong.set(person, error.message))),
      )
      const rows = await db.sql`
      select client_email, balance::float8, open_months::float8, exists (
        select from shown_months m where (m.client_email, m.coach_email) = (a.client_email, a.coach_email)
          and not paid and not is_dropped and amount > 0 and period_start <= ${day}) as has_open
      from private.accounts(${people.map(({ email }) => email)}) a where coach_email = ${coach}`
      const accounts = new Map(rows.map((row) => [row.client_email, row]))
      for (const person of right.filter(({ mistake }) => !mistake)) {
        const { balance = 0, open_months = 0, has_open } = accounts.get(person.email) ?? {}
        const asked = Math.max(balance, 0) + open_months
        const owes = Math.max(person.ledger.owes(day), 0)
        if (Math.abs(asked - owes) >= 2) wrong.set(person, `asked for ${asked}, but owes ${owes}`)
        else if (balance < 0 && has_open && !person.hasOpenMark && person.corrected !== day)
          wrong.set(person, 'reads a credit while a month is open')
      }
    }
    const stories = [...wrong].map(([{ email, story }, what]) => `${email}: ${story.join('\n')}\n${what}`)
    stories.sort((one, other) => one.length - other.length)
    if (wrong.size)
      expect.fail(`${wrong.size} years end wrong. The shortest are:\n\n${stories.slice(0, 5).join('\n\n')}`)
  },
  Math.max(300_000, YEARS * 2000),
)
