/**
 * Pairs of invented trainees live seven months. They are the same, but for one thing: the coach of one makes mistakes, and corrects
 * them within days. After the next renewal, both must owe the same. The coaches use the profile form of the coach's page.
 * `PAIRS=300 SEED=7` tries more and others.
 */
import { expect, test, vi } from 'vitest'
import { addDays, addMonths } from '../domain/calendar.ts'
import { type ProfileForm, profileForms } from '../public/shared/profile/form.ts'
import {
  changeEnd,
  changePeriod,
  chooseMeaning,
  ifNotRenewed,
  meaningIn,
  meaningsFor,
} from '../public/shared/profile/period.ts'
import type { Profile } from '../public/shared/profile/values.ts'
import { clockOf } from '../tests/clock.ts'
import { smallWorld } from '../tests/database.ts'
import { coach } from '../tests/people.ts'
import { randomOf } from '../tests/random.ts'

vi.mock('../public/backend.ts', () => ({ sb: {} }))
vi.mock('../public/ui/toast.ts', () => ({ toast() {} }))
vi.mock('../public/ui/draw.ts', () => ({ changed() {}, redraw() {}, drawnWithPage: () => () => {} }))

const PAIRS = Number(process.env.PAIRS ?? 60)
const SEED = Number(process.env.SEED ?? 1)

/**
 * The first day is lived, the last one is not: the loop below stops before it.
 */
const FIRST = '2027-01-04'
const LAST = '2027-08-04'

const db = await smallWorld()
const goTo = await clockOf(db.sql)
// Only Date is replaced. With the timers faked too, anything that waits for a timeout, such as the
// database driver, could hang.
vi.useFakeTimers({ toFake: ['Date'] })

/**
 * Evaluates one SQL expression as the coach. The question becomes part of the statement's text, so
 * it has to come from the code; the values are bound to $1, $2 and so on.
 */
const ask = (question: string, ...values: unknown[]) =>
  db.as(
    coach,
    async (sql) => (await sql.unsafe(`select ${question} as answer`, values as string[]))[0]!.answer,
  )
/**
 * As JSON, dates arrive as text and amounts as numbers, which is what the form works with. Read
 * directly, the driver would give Date objects and strings.
 */
const rowOf = async (email: string): Promise<Profile> =>
  (await db.sql`select to_jsonb(c) as row from clients c where email = ${email}`)[0]!.row

/** Opens the trainee's profile, changes it, and saves it. What the form says about it must come true. */
async function save(email: string, fillIn: (form: ProfileForm) => unknown): Promise<void> {
  const row = await rowOf(email)
  const form = profileForms(() => row)({})
  fillIn(form)
  const change = form.changes()
  // With nothing to change there is nothing to save, and no prediction to check.
  if (!Object.keys(change).length) return
  if (meaningsFor(form).length) expect(meaningIn(form).by, 'who says what the start means').not.toBeNull()
  // The number of periods as it was read, unless ifNotRenewed supplies another. The update below
  // only applies while the row still has this number.
  const { periods } = { ...row, ...ifNotRenewed(change, row) }
  // The prediction has to be asked for before the update, which changes the data it is computed
  // from.
  const said = await ask('(owed_after($1, $2))[1]::float8', email, [change])
  const { count } = await db.as(
    coach,
    (sql) => sql`update clients set ${sql(change as object)} where email = ${email} and periods = ${periods}`,
  )
  // Zero rows would mean that the number of periods was not the expected one, so the save was
  // silently lost.
  expect(count, 'saved rows').toBe(1)
  expect((await sumsOf([email])).get(email), 'what is owed after the save').toBeCloseTo(said)
}

/**
 * The name of the plan by its length in months. Trainees start with 1 or 3; 6 occurs only as a
 * wrong entry.
 */
const plans: Record<number, string> = { 1: 'ליווי חודשי', 3: 'ליווי 3 חודשים', 6: 'ליווי חצי שנה' }

/** What the coach has entered wrong, and how that is corrected. */
type Correct = () => Promise<unknown>

/**
 * Two trainees with the same terms and one shared source of chance. Choices are drawn once and
 * then applied to both, so the mistakes are the only intended difference between them.
 */
class Pair {
  /**
   * Each pair has its own generator, since the pairs live their days in parallel. With a shared
   * one, the order in which queries finish would decide who draws what, and a seed would not
   * repeat a run.
   */
  readonly random: () => number
  readonly length: number
  readonly price: number
  readonly isAutomatic: boolean
  /** How the coach records what these two pay. */
  readonly habit: 'mark' | 'payment' | 'receipt'
  readonly right: string
  readonly wrong: string
  /**
   * What happened, line by line, for the report if the two end up owing different sums.
   */
  readonly story: string[] = []
  /**
   * The mistake that is still uncorrected, with the day of its correction. A pair has at most one
   * at a time.
   */
  mistake: { until: string; correct: Correct } | null = null
  /** How many periods there were at the last mistake. */
  since = 0

  constructor(place: number) {
    // The factor keeps the seeds of different runs apart: seed 1 gives the pairs 100003, 100004
    // and so on, seed 2 starts at 200006. The draws below are taken in a fixed order, so inserting
    // one changes the whole life of the pair.
    this.random = randomOf(SEED * 100_003 + place)
    // Three of four pairs pay by the month, the others for three months at once.
    this.length = this.one([1, 1, 1, 3])
    this.price = this.one([400, 550, 666.67, 850])
    this.isAutomatic = this.chance(0.6)
    this.habit = this.one(['mark', 'payment', 'receipt'])
    this.right = `right-${place}@example.test`
    this.wrong = `wrong-${place}@example.test`
  }

  chance(share: number): boolean {
    return this.random() < share
  }

  one<T>(some: readonly T[]): T {
    // Relies on random() staying below 1 and on a list that isn't empty; otherwise the index would
    // point past the end.
    return some[Math.floor(this.random() * some.length)]!
  }

  /** Does the same for both. */
  async both(what: string, act: (email: string) => Promise<unknown>): Promise<void> {
    this.story.push(what)
    // One after the other, the first trainee first. The action runs twice, so it must not draw
    // anything at random itself, or the two would get different values.
    for (const email of [this.right, this.wrong]) await act(email)
  }
}

/** Enters for the second trainee what the first one has, as a careful coach who reads the form. */
async function correctPeriod({ right, wrong }: Pair): Promise<void> {
  // Read at the time of the correction, so whatever has changed for the first trainee since the
  // mistake is taken over as well.
  const { coaching_start, coaching_end, plan_type, subscription_price, auto_renew, periods } =
    await rowOf(right)
  await save(wrong, (form) => {
    changePeriod(form, { coaching_start })
    // Where the form asks what the new start means, the answer is the number of periods that the
    // first trainee has.
    if (meaningsFor(form).length) chooseMeaning(form, periods)
    // Plan and end are entered only where the steps before haven't already led to the right value.
    if (form.typed.plan_type !== plan_type) changePeriod(form, { plan_type })
    form.type({ subscription_price })
    if (form.typed.coaching_end !== coaching_end) changeEnd(form, coaching_end)
    form.type({ auto_renew }) // last: an earlier end turns it off
  })
}

const remove = (id: number) =>
  db.as(coach, (sql) => sql`delete from client_debt_transactions where id = ${id}`)

/** The coach is told to take the marks of its months back first, and marks them again afterwards. */
async function removeCharge(id: number): Promise<void> {
  // Read before anything is removed, since afterwards the months can no longer be found by their
  // charge. The column recorded is 0 for a month marked without a receipt and null for one with a
  // receipt.
  const months = await db.sql`
    select id::int, case when receipt_id is null then 0 end as recorded from client_payments where charge_id = ${id} and paid`
  // Tries the plain removal first. If it is refused, the message has to be the one that tells the
  // coach to take back the marks; any other error fails here.
  await remove(id).catch(async ({ message }) => {
    expect(message).toContain('בטל קודם את הסימון')
    for (const month of months) await ask('unmark_payment_paid($1)', month.id)
    await remove(id)
    // A receipt that was issued with a mark is cancelled with it.
    for (const month of months) await ask('mark_payment_paid($1, null, $2)', month.id, month.recorded)
  })
}

/**
 * Returns the id, with which the charge can be removed again later.
 */
const charge = (email: string, amount: number, for_months: number[] | null) =>
  db.as(coach, async (sql) => {
    const row = {
      client_email: email,
      coach_email: coach,
      type: 'charge',
      category: 'מנוי',
      amount,
      for_months,
    }
    const [{ id }] =
      (await sql`insert into client_debt_transactions ${sql(row)} returning id::int`) as never as [
        { id: number },
      ]
    return id
  })
const pay = (email: string, amount: number): Promise<number> =>
  ask("(add_payment($1, $2, 'ביט')).id::int", email, amount)
const receive = (email: string, amount: number): Promise<number> =>
  ask("(issue_receipt($1, $2, 'ליווי', '2027-01-01')).id::int", email, amount)

/**
 * The coach enters something wrong about the second trainee. Returns how it is corrected. A wrong period is corrected before the next
 * renewal (`isNear`): that would be entered, and charged, for the wrong one.
 */
async function err(pair: Pair, day: string, isNear: boolean): Promise<[what: string, Correct] | null> {
  const { wrong, price, length } = pair
  const row = await rowOf(wrong)
  // Looks at the first trainee only when it is called, on the day of the correction.
  const period = () => correctPeriod(pair)
  // Each entry has a name for the story and a function that makes the mistake and returns its
  // correction, or null if this mistake isn't possible at the moment.
  const ofPeriod: [string, () => Promise<Correct | null>][] = [
    [
      'start',
      async () => {
        // Earlier or later by a few days or weeks, but never by zero, so the start is really
        // wrong.
        const start = addDays(row.coaching_start, pair.one([-60, -20, -3, 4, 16, 25]))
        await save(wrong, (form) => {
          changePeriod(form, { coaching_start: start })
          if (meaningIn(form).by === null) chooseMeaning(form, pair.one(meaningsFor(form)))
        })
        return period
      },
    ],
    [
      'plan',
      async () => {
        await save(wrong, (form) => changePeriod(form, { plan_type: plans[pair.one([1, 3, 6])]! }))
        return period
      },
    ],
    [
      'price',
      async () => {
        // As if a digit had been left out: 400 becomes 40, 666.67 becomes 67.
        const typed = Math.round(price / 10)
        await save(wrong, (form) => form.type({ subscription_price: typed }))
        // The right price has to be back in the profile before the paid months are repriced. The
        // call names the wrong price that was typed.
        return async () => {
          await period()
          await ask('reprice_paid_months($1, $2)', wrong, typed)
        }
      },
    ],
    [
      'renewal',
      async () => {
        // A renewal from today makes no sense for a period that starts today or later.
        if (row.coaching_start >= day) return null
        await save(wrong, (form) => {
          changePeriod(form, { coaching_start: day })
          // Says explicitly that the new start begins another period, though the first trainee has
          // not renewed.
          chooseMeaning(form, row.periods + 1)
        })
        return period
      },
    ],
    [
      'end',
      async () => {
        // Ends the period today or in five days. An earlier end also turns off automatic renewal,
        // which the correction restores.
        await save(wrong, (form) => changeEnd(form, addDays(day, pair.one([0, 5]))))
        return period
      },
    ],
  ]
  const ofMoney: typeof ofPeriod = [
    [
      'payment',
      async () => {
        // One month's price, the price times the months of the plan, or an odd sum. For 400 and
        // three months that is 400, 1200 or 120.
        const id = await pay(wrong, pair.one([price, price * length, 120]))
        return () => remove(id)
      },
    ],
    [
      'receipt',
      async () => {
        const id = await receive(wrong, pair.one([price, 120]))
        return () => ask('cancel_receipt($1)', id)
      },
    ],
    [
      'charge',
      async () => {
        const id = await charge(wrong, pair.one([price, 90]), pair.one([null, []]))
        return () => removeCharge(id)
      },
    ],
    [
      'mark',
      async () => {
        // The earliest month that is visible, unpaid and not dropped. If there is none, nothing
        // can be marked by mistake.
        const [month] = await db.sql`
          select id::int from client_payments
          where client_email = ${wrong} and hidden_by is null and not paid and not is_dropped order by period_start limit 1`
        if (!month) return null
        await ask('mark_payment_paid($1)', month.id)
        return () => ask('unmark_payment_paid($1)', month.id)
      },
    ],
  ]
  // Close to a renewal only mistakes about money are drawn, otherwise all nine with equal chance.
  const [what, make] = pair.one(isNear ? ofMoney : [...ofPeriod, ...ofMoney])
  const correct = await make()
  return correct && [what, correct]
}

/** Returns what people owe in all, also for months to come. */
const sumsOf = async (emails: readonly string[]) => {
  // Unpaid months minus what is left over on the account: 800 open and 100 left over make 700, and
  // a negative result means paid ahead. The outer joins and coalesce give 0 for somebody without
  // an account or without open months, so nobody is missing from the result.
  const rows = await db.sql`
    select email, (coalesce(months, 0) - coalesce(left_over, 0))::float8 as owed
    from unnest(${emails as string[]}::text[]) email
    left join private.accounts(${emails as string[]}) a on client_email = email
    left join lateral (
      select sum(amount) as months from client_payments
      where client_email = email and not paid and not is_dropped) open on true`
  return new Map(rows.map(({ email, owed }) => [email as string, owed as number]))
}

async function live(pair: Pair, day: string): Promise<void> {
  const { right, isAutomatic, price, story } = pair
  // A correction that is due comes before anything else, so the rest of the day starts from the
  // corrected state.
  if (pair.mistake?.until === day) {
    story.push('… and corrected')
    await pair.mistake.correct()
    pair.mistake = null
  }
  const row = await rowOf(right)
  // From here at most one thing happens per day, and renewal by hand comes first because it is due
  // on exactly this day.
  if (!isAutomatic && row.coaching_end === day)
    await pair.both('is renewed by hand', (email) =>
      save(email, (form) => {
        changePeriod(form, { coaching_start: day })
        // Not a second time, if that was the mistake.
        const periods = Math.min(row.periods, form.stored.periods) + 1
        // If the mistake was a renewal, the second trainee may already have 4 periods while the
        // first has 3. The smaller number plus one is 4 for both, so the premature renewal isn't
        // counted twice.
        if (meaningsFor(form).length) chooseMeaning(form, periods)
      }),
    )
  else if (pair.chance(0.12)) {
    const [account] =
      await db.sql`select (balance + open_months)::float8 as due from private.accounts(${[right]})`
    const due = account?.due ?? 0
    // Rounded to cents, as a person would pay. Less than 1 counts as nothing due.
    if (due >= 1) await payBoth(pair, Math.round(due * 100) / 100)
    else if (pair.chance(0.1)) await pair.both(`pays ${price} ahead`, (email) => pay(email, price))
  } else if (pair.chance(0.01)) await pair.both('is charged 150', (email) => charge(email, 150, null))
  else if (!pair.mistake && pair.chance(0.035)) {
    const until = addDays(day, pair.one([1, 2, 4]))
    // An automatic renewal comes the day after the end, one by hand on the day of the end itself.
    const next = isAutomatic ? addDays(row.coaching_end, 1) : row.coaching_end
    // A renewal is near if it falls after today and at the latest one day after the correction.
    // With today the 10th and the correction on the 12th, that means the 11th to the 13th.
    const made = await err(pair, day, next > day && next <= addDays(until, 1))
    if (!made) return
    const [what, correct] = made
    story.push(`a wrong ${what} is entered until ${until}`)
    // The comparison waits until the first trainee has more periods than now, which is after the
    // next renewal.
    pair.since = row.periods
    pair.mistake = { until, correct }
  }
}

/** Both pay what the first one owes. */
async function payBoth(pair: Pair, sum: number): Promise<void> {
  const { habit } = pair
  await pair.both(`pays ${sum} (${habit})`, async (email) => {
    // Months that can be paid now: those that have begun, and those that stem from a charge,
    // whatever their start. Two are enough to know whether there is exactly one.
    const months = await db.sql`
      select id::int, amount::float8 from client_payments
      where client_email = ${email} and hidden_by is null and not paid and not is_dropped and amount > 0
        and (period_start <= clock_day() or charge_id is not null) order by period_start limit 2`
    // Marking works only if one month covers the sum to within 1. In other cases a coach with this
    // habit issues a receipt.
    if (habit === 'mark' && months.length === 1 && Math.abs(months[0]!.amount - sum) < 1)
      return ask('mark_payment_paid($1)', months[0]!.id)
    return habit === 'payment' ? pay(email, sum) : receive(email, sum)
  })
}

test(
  `after a corrected mistake, ${PAIRS} pairs of trainees owe the same`,
  async () => {
    const pairs = Array.from({ length: PAIRS }, (_, place) => new Pair(place))
    // The first difference or error of a pair. A pair listed here lives no further, so its story
    // ends where the trouble began.
    const differ = new Map<Pair, string>()
    // Dates written as year-month-day sort correctly as text, so they can be compared directly.
    for (let day = FIRST; day < LAST; day = addDays(day, 1)) {
      await goTo(day)
      // The form takes today from Date, so this clock has to show the same day as the database.
      // Noon keeps well away from the change of day.
      vi.setSystemTime(new Date(`${day}T12:00:00`))
      if (day === FIRST)
        for (const { right, wrong, length, price, isAutomatic } of pairs) {
          const period = {
            coaching_start: day,
            coaching_end: addMonths(day, length),
            plan_type: plans[length]!,
          }
          const rows = [right, wrong].map((email) => ({
            email,
            coach_email: coach,
            subscription_price: price,
            auto_renew: isAutomatic,
            ...period,
          }))
          await db.sql`insert into clients ${db.sql(rows)}`
        }
      // Automatic renewals run before the people act, so live already sees the new periods.
      const [renewed] = await db.sql`select failed from run_auto_renewals()`
      expect(renewed!.failed).toBeNull()
      const left = pairs.filter((pair) => !differ.has(pair))
      await Promise.all(
        left.map(async (pair) => {
          // Pushes the date as a heading and remembers the length. If nothing was added after it,
          // the heading is removed again below.
          const seen = pair.story.push(day)
          // An error, such as a failed expectation in save, ends this pair only, and the others go
          // on.
          await live(pair, day).catch((error) => differ.set(pair, error.message))
          if (seen === pair.story.length) pair.story.pop()
        }),
      )
      const sums = await sumsOf(left.flatMap(({ right, wrong }) => [right, wrong]))
      const rows = await db.sql`select email, periods from clients`
      const periods = new Map(rows.map((row) => [row.email, row.periods]))
      for (const pair of left) {
        const { right, wrong, mistake, since } = pair
        // While a mistake is open, and until the first trainee has renewed after it, the two may
        // owe different sums.
        if (mistake || differ.has(pair) || periods.get(right) === since) continue
        const [one, other] = [sums.get(right) ?? 0, sums.get(wrong) ?? 0]
        // Differences below 2 are accepted as rounding: 401.50 instead of 400 passes, 402 doesn't.
        if (Math.abs(one - other) >= 2) differ.set(pair, `${day}: owes ${other} instead of ${one}`)
      }
    }
    // Finds the mistakes by the words that live puts into the story, so the two texts have to stay
    // in step.
    const mistakes = pairs.flatMap(({ story }) => story.filter((line) => line.startsWith('a wrong')))
    // Guards against a test that passes because hardly anything went wrong: with 60 pairs there
    // must be more than 240 mistakes.
    expect(mistakes.length / PAIRS).toBeGreaterThan(4)
    const stories = [...differ].map(([{ story, length, price, isAutomatic }, what]) =>
      [`${length} months of ${price}${isAutomatic ? ', automatic' : ''}`, ...story, what].join('\n'),
    )
    // The shortest story is the easiest to follow, so it comes first, and at most six are printed.
    stories.sort((one, other) => one.length - other.length)
    if (stories.length)
      expect.fail(
        `${stories.length} of ${PAIRS} pairs differ. The shortest:\n\n${stories.slice(0, 6).join('\n\n')}`,
      )
  },
  Math.max(300_000, PAIRS * 4000),
)
