/**
 * Every morning, tells trainees in their coach's name that their period or punch card is running out, that a new month
 * was charged, or that their period has ended. Each is told once: a mark in the trainee's row is set before sending,
 * and restored if nothing was sent.
 */
import type { Answer, Client } from '../../backend/client/client.ts'
import { addDays, daysBetween, isFrozen } from '../../domain/calendar.ts'
import { hasAutoRenewal, hasPeriod } from '../../domain/coaching-period.ts'
import { type IsraelDay, israelToday } from '../../domain/israel-day.ts'
import { pricePerMonth, readPrices } from '../../domain/prices.ts'
import { sumText } from '../../domain/sums.ts'
import type { Call, ServerFunction } from '../function.ts'
import { workingCoaches } from '../jobs/coaches.ts'
import { hebrewDate, traineeName } from '../jobs/names.ts'
import { notifyTrainee, writeForCoach } from '../jobs/push.ts'
import { read } from '../jobs/read.ts'
import { dryRunAnswer, isDryRun, withPushMark } from '../jobs/run.ts'
import { tellOnce } from '../jobs/tell-once.ts'

/** How many days ahead the end of a period is announced. */
const WINDOW_DAYS = 7
/** A punch card with this many workouts left, or fewer, is low. */
const LOW_CARD = 2
/** For how many days a period counts as just ended. */
const ENDED_DAYS = 2

/** Starts a query for trainees. */
const trainees = ({ call: { sb } }: Run) =>
  sb
    .from('clients')
    .select(
      'email,name,coach_email,studio_owner_email,client_type,has_own_dates,coaching_end,frozen_until,auto_renew,was_over,plan_type,subscription_price,sessions_remaining,renewal_nudge_end,renewal_nudge_card,charge_push_at,period_end_push',
    )

type Trainee = NonNullable<Awaited<ReturnType<typeof trainees>>['data']>[number]

interface Run {
  call: Call
  today: IsraelDay
  coaches: Set<string>
  plan: object[]
  failures: string[]
  /** How many notices went to the chat because no device received them. */
  inChat: number
}

export default {
  admits: 'scheduler',
  async answer(call) {
    const coaches = await workingCoaches(call)
    const run: Run = { call, today: israelToday(), coaches, plan: [], failures: [], inChat: 0 }
    const period = await tellEndingSoon(run)
    const card = await tellLowCard(run)
    const resets = await resetCards(run)
    const charge = await tellCharged(run)
    const ended = await tellEnded(run)
    const summary = withPushMark(
      call,
      `ok — period ${period}, card ${card}, resets ${resets}, charge ${charge}, ended ${ended}, chat-fallback ${run.inChat}`,
    )
    if (run.failures.length) throw new Error(`${summary}; not told: ${run.failures.join('; ')}`)
    return isDryRun(call) ? dryRunAnswer(run.today, summary, run.plan) : summary
  },
} satisfies ServerFunction

async function tellEndingSoon(run: Run): Promise<number> {
  const { ymd } = run.today
  const ending = await readCoached(
    run,
    trainees(run).gte('coaching_end', ymd).lte('coaching_end', addDays(ymd, WINDOW_DAYS)).order('email'),
  )
  const open = ending.filter(
    (trainee) =>
      canRenewPeriod(run, trainee) &&
      !hasAutoRenewal(trainee) &&
      trainee.renewal_nudge_end !== trainee.coaching_end,
  )
  return tellEach(run, open, async (trainee) => {
    const end = trainee.coaching_end!
    const daysLeft = Math.max(0, daysBetween(ymd, end))
    const content = `⏳ הליווי שלך מסתיים ${['היום', 'מחר'][daysLeft] ?? `בעוד ${daysLeft} ימים`} (${hebrewDate(end)}). בוא נשמור על המומנטום — דבר איתי לחידוש ונמשיך חזק 💪`
    run.plan.push({ step: 'ending-soon', email: trainee.email, daysLeft, content })
    return tellOnce(run.call, trainee, 'renewal_nudge_end', end, async () => {
      await write(run, trainee, content)
      await ringBell(run, trainee, { reason: 'period', days_left: daysLeft, coaching_end: end })
    })
  })
}

async function tellLowCard(run: Run): Promise<number> {
  const low = await readCoached(
    run,
    trainees(run)
      .in('client_type', ['studio', 'both'])
      .lte('sessions_remaining', LOW_CARD)
      .eq('renewal_nudge_card', false)
      .order('email'),
  )
  // Nobody sells packages in a closed studio.
  const studios = await read(run.call.sb.from('coaches').select('email').eq('role', 'studio_owner'))
  const isOpen = (studio: string) => studios.some(({ email }) => email === studio)
  const used = await usedCards(run, low)
  const open = low.filter(
    (trainee) =>
      canRenew(run, trainee) &&
      (!trainee.studio_owner_email || isOpen(trainee.studio_owner_email)) &&
      (trainee.sessions_remaining || used.has(trainee.email)),
  )
  return tellEach(run, open, async (trainee) => {
    const remaining = trainee.sessions_remaining!
    const seller = trainee.studio_owner_email || trainee.coach_email!
    run.plan.push({ step: 'low-card', email: trainee.email, rem: remaining })
    return tellOnce(run.call, trainee, 'renewal_nudge_card', true, async () => {
      await write(
        run,
        trainee,
        remaining <= 0
          ? `🎫 נגמרה הכרטיסייה שלך. רוצה להמשיך להתאמן? אפשר לבקש חידוש חבילה מהאפליקציה${seller === trainee.coach_email ? ' ואאשר לך' : ''} 🙌`
          : `🎫 ${remaining === 1 ? 'נשאר לך רק אימון אחד' : `נשארו לך רק ${remaining} אימונים`} בכרטיסייה. כדאי לחדש כדי לא לעצור את הרצף — אפשר לבקש חידוש מהאפליקציה 🙌`,
      )
      await ringBell(run, trainee, { reason: 'low_card', sessions_remaining: remaining }, seller)
    })
  })
}

/** Returns whose card has ever held a workout. An empty card of a new member isn't used up. */
async function usedCards({ call: { sb } }: Run, trainees: readonly Trainee[]): Promise<Set<string>> {
  const emails = trainees.map(({ email }) => email)
  const given = sb
    .from('studio_package_orders')
    .select('client_email')
    .eq('kind', 'sessions')
    .eq('applied', true)
  const changed = sb.from('studio_punch_log').select('client_email')
  const rows = await Promise.all([
    read(given.in('client_email', emails)),
    read(changed.in('client_email', emails)),
  ])
  return new Set(rows.flat().map(({ client_email }) => client_email))
}

/** Clears the mark of refilled punch cards, so that the trainee is told again when the card runs low. */
async function resetCards(run: Run): Promise<number> {
  const { sb } = run.call
  const refilled = await read(
    sb.from('clients').select('email').eq('renewal_nudge_card', true).gt('sessions_remaining', LOW_CARD),
  )
  return tellEach(run, refilled, async ({ email }) => {
    if (isDryRun(run.call)) return
    const card = sb.from('clients').update({ renewal_nudge_card: false }).eq('email', email)
    await read(card.gt('sessions_remaining', LOW_CARD))
  })
}

/** Tells trainees whom last night's renewal charged and who owe that coach money now. Includes frozen trainees. */
async function tellCharged(run: Run): Promise<number> {
  const { sb } = run.call
  const { ymd } = run.today
  const charges = await read(
    sb
      .from('client_debt_transactions')
      .select('client_email,coach_email')
      .eq('type', 'charge')
      .eq('status', 'approved')
      .eq('origin', 'renewal')
      .eq('txn_date', ymd)
      .order('id'),
  )
  return tellEach(
    run,
    charges.map((charge) => ({ ...charge, email: charge.client_email })),
    async ({ email, coach_email }) => {
      // Not if they have another coach by now, who would read in the chat what they owe here.
      const row = trainees(run).eq('email', email).eq('coach_email', coach_email)
      const trainee = await read(row.maybeOne())
      if (!trainee || trainee.charge_push_at === ymd) return null
      const balance = await debtOf(sb, email, coach_email)
      if (balance <= 0) {
        run.plan.push({ step: 'charge', email, skip: 'no balance', bal: balance })
        return null
      }
      const title = '📅 חודש חדש בליווי התחיל'
      const body = `יתרה לתשלום: ${sumText(balance)} ₪. אפשר להסדיר מול המאמן.`
      run.plan.push({ step: 'charge', email, bal: balance, title, body })
      return tellOnce(run.call, trainee, 'charge_push_at', ymd, () =>
        notify(run, trainee, title, body, `${title} 💪 ${body}`),
      )
    },
  )
}

async function tellEnded(run: Run): Promise<number> {
  const { ymd } = run.today
  const ended = await readCoached(
    run,
    trainees(run).gte('coaching_end', addDays(ymd, -ENDED_DAYS)).lt('coaching_end', ymd).order('email'),
  )
  // Includes trainees with automatic renewal: a renewed period ends later, so it isn't in this list.
  const open = ended.filter(
    (trainee) => canRenewPeriod(run, trainee) && trainee.period_end_push !== trainee.coaching_end,
  )
  const onCards = await newCards(run, open)
  const title = '⏳ תקופת הליווי הסתיימה'
  const body = 'כדי להמשיך בליווי, הסדר את התשלום לחודש הנוכחי מול המאמן.'
  return tellEach(run, open, async (trainee) => {
    const end = trainee.coaching_end!
    const bell = { reason: 'period_ended', coaching_end: end }
    // Somebody who has just moved in with a past period may well have paid for the present one.
    const is_paid = !trainee.was_over && (await hasPaidAhead(run, trainee))
    const trainsOn = onCards.has(trainee.email)
    if (is_paid || trainee.was_over || trainsOn) {
      const skip = is_paid ? 'paid ahead' : trainsOn ? 'punch card' : 'moved in'
      run.plan.push({ step: 'ended', email: trainee.email, skip })
      await tellOnce(run.call, trainee, 'period_end_push', end, () =>
        ringBell(run, trainee, is_paid ? { ...bell, is_paid } : bell),
      )
      return null
    }
    run.plan.push({ step: 'ended', email: trainee.email, coaching_end: end, title, body })
    return tellOnce(run.call, trainee, 'period_end_push', end, async () => {
      await notify(run, trainee, title, body, `${title}. ${body}`)
      await ringBell(run, trainee, bell)
    })
  })
}

/** Returns who got a punch card since their period ended. They go on with its workouts, and owe nothing for a new month. */
async function newCards({ call: { sb } }: Run, trainees: readonly Trainee[]): Promise<Set<string>> {
  const holders = trainees.filter(({ sessions_remaining }) => (sessions_remaining ?? 0) > 0)
  const given = await read(
    sb
      .from('studio_package_orders')
      .select('client_email,approved_at')
      .eq('kind', 'sessions')
      .eq('applied', true)
      .in(
        'client_email',
        holders.map(({ email }) => email),
      ),
  )
  const isNew = ({ email, coaching_end }: Trainee) =>
    given.some(
      ({ client_email, approved_at }) =>
        client_email === email && approved_at && israelToday(new Date(approved_at)).ymd >= coaching_end!,
    )
  return new Set(holders.filter(isNew).map(({ email }) => email))
}

/** Returns whether the trainee's credit covers the next month. Then only the coach has something to do. */
async function hasPaidAhead({ call: { sb } }: Run, trainee: Trainee): Promise<boolean> {
  const { email, coach_email, subscription_price, plan_type } = trainee
  const seller = await read(sb.from('coaches').select('plan_prices').eq('email', coach_email!).maybeOne())
  const price = pricePerMonth(subscription_price, plan_type, readPrices(seller?.plan_prices))
  return price !== null && price + (await debtOf(sb, email, coach_email!)) < 1
}

/** Leaves out self-serve trainees, applicants, and people who haven't agreed to the coach who added them. */
async function readCoached({ call }: Run, question: PromiseLike<Answer<Trainee[]>>): Promise<Trainee[]> {
  const trainees = await read(question)
  const emails = await read(call.sb.rpc('coached_among', { p_trainees: trainees.map(({ email }) => email) }))
  return trainees.filter(({ email }) => emails.includes(email))
}

/** Frozen trainees are told nothing. Neither are those whose coach was removed: nobody could renew with them. */
const canRenew = ({ coaches, today }: Run, { coach_email, frozen_until }: Trainee): boolean =>
  coaches.has(coach_email ?? '') && !isFrozen(frozen_until, today.ymd)

const canRenewPeriod = (run: Run, trainee: Trainee): boolean => hasPeriod(trainee) && canRenew(run, trainee)

/** Returns what the trainee owes this coach. Negative if they have paid ahead. */
async function debtOf(sb: Client, email: string, p_coach: string): Promise<number> {
  const [debt] = await read(sb.rpc('client_debts', { p_coach, p_clients: [email] }))
  return debt?.balance ?? 0
}

/** Returns how many people were told, or would be: `tell` returns null for others. One failure doesn't hold up the rest. */
async function tellEach<Of extends { email: string }>(
  run: Run,
  people: readonly Of[],
  tell: (one: Of) => Promise<unknown>,
): Promise<number> {
  let notified = 0
  for (const one of people) {
    try {
      if ((await tell(one)) !== null) notified++
    } catch (error) {
      run.failures.push(`${one.email}: ${(error as Error).message}`)
    }
  }
  return notified
}

const write = ({ call }: Run, { email, coach_email }: Trainee, content: string): Promise<unknown> =>
  writeForCoach(call, coach_email!, email, content)

async function notify(
  run: Run,
  trainee: Trainee,
  title: string,
  body: string,
  message: string,
): Promise<void> {
  const via = await notifyTrainee(run.call, trainee, { title, body, page: 'dashboard/' }, message)
  if (via === 'chat') run.inChat++
}

/** Rings the bell of whoever can renew. Ignores failures: the trainee has been told, and must not be told again. */
async function ringBell(
  { call }: Run,
  trainee: Trainee,
  data: object,
  coach_email = trainee.coach_email!,
): Promise<void> {
  await call.sb.from('coach_notifications').insert({
    coach_email,
    client_email: trainee.email,
    client_name: traineeName(trainee),
    data: { kind: 'renewal_due', ...data },
  })
}
