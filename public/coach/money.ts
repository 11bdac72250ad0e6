/** A trainee's payments, debts, receipts and package. One request loads them for all sections of the trainee's card. */
import type { Answer, Tables } from '../../backend/client/client.ts'
import { readPrices } from '../../domain/prices.ts'
import { sb } from '../backend.ts'
import { reading } from '../rows/reading.ts'
import { monthYear } from '../ui/dates.ts'
import { untilShown } from '../ui/draw.ts'
import { type Fold, fold } from '../ui/fold.ts'
import { keepInView } from '../ui/keep-in-view.ts'
import type { Section } from '../ui/sections.ts'
import { accounts, changeAccount, loadAccount } from './accounts.ts'
import { type Card, cardIsOpen, openCard } from './card.ts'
import { checkOpenTrainee } from './edit-rights.ts'
import { type Package, panel } from './state.ts'

export type Payment = Tables['client_payments']['row']
export type DebtTransaction = Tables['client_debt_transactions']['row']
export type Receipt = Tables['receipts']['row']

export interface Money {
  /** The months of the payment schedule. */
  payments: readonly Payment[]
  /** The deputies' shares of the trainee's payments, and the id of the one that applies to the next receipt. */
  splits: readonly Tables['coaching_splits']['row'][]
  next_split: number | null
  /** The newest package. */
  package: Package | null
  /** Charges and payments, newest first. Receipts have the same order. */
  ledger: readonly DebtTransaction[]
  /** What the trainee owes. Below 0: a credit, which is left after all open months. */
  balance: number
  /** What the months add up to that have begun and that nobody has charged, less the money that is left over. */
  open_months: number
  /** Money that has paid nothing yet. Below 0: what is owed for other things than months. */
  left_over: number
  /** The day from which the oldest unpaid charge counts. */
  owed_since: string | null
  receipts: readonly Receipt[]
  /** The price list of the trainee's coach. */
  prices: Readonly<Record<string, number>>
}

/** The database gives deputies only the schedule and their own share. */
export const money = reading(async (card: Card): Promise<Answer<Money>> => {
  const { coachPlanPrices } = panel
  const { data, error } = await sb.rpc('client_money', { p_client: card.email })
  if (error) return { data: null, error }
  if (!data) {
    void checkOpenTrainee()
    return { data: null, error: { code: '', message: 'המתאמן לא נמצא', status: 404 } }
  }
  const read = {
    ...data, // its lists are never null
    balance: data.balance ?? 0,
    open_months: data.open_months ?? 0,
    left_over: data.left_over ?? 0,
    prices: readPrices(data.prices),
  } as Money
  // The prices may have changed on another device, or here since the request.
  if (!card.isDeputy && panel.coachPlanPrices === coachPlanPrices) panel.coachPlanPrices = read.prices
  if (accounts.of(panel)) tellList(card, read)
  return { data: read, error: null }
})

/** Returns the price list that applies to the trainee. A deputy's own prices don't. */
export const pricesFor = (card: Card): Money['prices'] =>
  card.isDeputy ? (money.of(card)?.prices ?? {}) : panel.coachPlanPrices

/** Loads what is new in a section of the card, and keeps the section in view while those above it grow. */
export const showMoney = (card: Card, line: string): Promise<void> =>
  keepInView(
    line,
    money.of(card) ? money.load(card) : untilShown(() => money.of(card) ?? money.failure(card), 30),
  )

/** Call after a trainee's deputies or their shares have changed: another share may apply to the next receipt. */
export const readSharesOf = (email: string): unknown =>
  cardIsOpen() && openCard().email === email && money.load(openCard())

/** Call after a trainee's money was changed outside the card. Updates the list, and the card if it is open. */
export const reloadMoneyOf = (email: string): Promise<unknown> =>
  cardIsOpen() && openCard().email === email ? money.load(openCard()) : loadAccount(email)

/** Reloads the data while a reported payment waits on the card: the coach may have answered it on another device. */
export const followClaims = (card: Card): unknown =>
  money.of(card)?.ledger.some(({ status }) => status === 'pending') && money.load(card)

/** Call after a save. Updates the card, and the list of trainees beside it. */
export function changeMoney(card: Card, change: (now: Money) => Partial<Money>): void {
  money.change(card, (now) => {
    const next = { ...now, ...change(now) }
    tellList(card, next)
    return next
  })
}

/** Passes the package and the debt on to the list, the lobby and the health score. */
function tellList({ email, isDeputy }: Card, { balance, open_months, package: bought }: Money): void {
  if (!isDeputy) changeAccount(email, bought, balance, open_months)
}

/** Tells which months a payment has paid: " · שולם: ינואר 2027". Empty if none. */
export function paidMonths(card: Card, payment?: DebtTransaction | null): string {
  const months = money.of(card)?.payments.filter(({ id }) => payment?.for_months?.includes(id)) ?? []
  return months.length
    ? ` · שולם: ${months.map(({ period_start }) => monthYear(period_start)).join(', ')}`
    : ''
}

/** A section about money that deputies don't see. */
export const moneySection = (id: string, line: (card: Card) => Omit<Line, 'id'>): Section<Card> => ({
  id,
  view: (card) => (card.isDeputy ? null : moneyLine(card, { id, ...line(card) })),
})

interface Line extends Pick<Fold, 'id' | 'icon' | 'title'> {
  summary(read: Money): unknown
  startsOpen?(read: Money): boolean
  tools?(read: Money): unknown
  body(read: Money): unknown
}

/** Renders a section of the card about money. If the data failed to load, it shows an error and nothing to edit. */
export function moneyLine(card: Card, { summary, startsOpen, tools, body, ...line }: Line) {
  const read = money.of(card)
  return fold({
    ...line,
    summary: money.gist(card, summary),
    startsOpen: read ? !!startsOpen?.(read) : null,
    tools: read && tools?.(read),
    body: () => money.view(card, 'הנתונים הכספיים לא נטענו', body),
  })
}
