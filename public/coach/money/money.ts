/** All money of the trainee whose card is open, brought by one question: his card's lines read it here. */
import type { Answer, Tables } from '../../../backend/client/client.ts'
import { getDebtInfo } from '../../../domain/debts.ts'
import { countedTwice } from '../../../domain/schedule.ts'
import { sb } from '../../backend.ts'
import { type sendOnce, sendOnceFor } from '../../rows/once.ts'
import { reading } from '../../rows/reading.ts'
import { untilShown } from '../../ui/draw.ts'
import { fold } from '../../ui/fold.ts'
import { recordOf } from '../../ui/sections.ts'
import { stayWith } from '../../ui/stay-with.ts'
import { type Card, cardIsOpen, openCard } from '../card.ts'
import { accounts, changeAccount } from '../list/trainees/accounts.ts'
import { type Package, panel } from '../state.ts'

export type Payment = Tables['client_payments']['row']
export type DebtTransaction = Tables['client_debt_transactions']['row']
export type Receipt = Tables['receipts']['row']

export interface Money {
  /** The months of his schedule. */
  payments: readonly Payment[]
  /** How his payments are shared with deputies, and which of these the next receipt carries. */
  splits: readonly Tables['coaching_splits']['row'][]
  next_split: number | null
  /** The newest one. */
  package: Package | null
  /** Newest first, as the receipts are. */
  ledger: readonly DebtTransaction[]
  receipts: readonly Receipt[]
}

/** A deputy gets the schedule and his own share, and nothing else. */
export const money = reading(async (card: Card): Promise<Answer<Money>> => {
  const { data, error } = await sb.rpc('client_money', { p_client: card.email })
  if (error) return { data: null, error }
  if (!data) return { data: null, error: { code: '', message: 'המתאמן לא נמצא', status: 404 } }
  const read: Money = {
    payments: data.payments ?? [],
    splits: data.splits ?? [],
    next_split: data.next_split,
    package: data.package,
    ledger: data.ledger ?? [],
    receipts: data.receipts ?? [],
  }
  if (accounts.of(panel)) tellList(card, read)
  return { data: read, error: null }
})

/**
 * Something new is told of him: on a card that was open before it is read anew. The lines above his line grow once it is
 * there, and it stays in sight.
 */
export const showMoney = (card: Card, line: string): Promise<void> =>
  stayWith(
    line,
    money.of(card) ? money.load(card) : untilShown(() => money.of(card) ?? money.failure(card), 30),
  )

/** A deputy of his, or his share, was changed elsewhere: on his open card another one may stand on the next receipt now. */
export const readSharesOf = (email: string): unknown =>
  cardIsOpen() && openCard().email === email && money.load(openCard())

/** After a save: the card and the list beside it say the same at once. */
export function changeMoney(card: Card, change: (now: Money) => Partial<Money>): void {
  money.change(card, (now) => {
    const next = { ...now, ...change(now) }
    tellList(card, next)
    return next
  })
}

/** What the list, the lobby and the health score know of him follows his card. */
function tellList({ email, isDeputy }: Card, { ledger, package: bought }: Money): void {
  if (isDeputy) return
  changeAccount(email, bought, getDebtInfo(ledger).balance)
}

/**
 * The key of a press on what is shown. Until an answer has come, another press for the same is the same one. What was
 * read anew since shows what came of it: there a press is a new one.
 */
const pressesOf = recordOf((_read: Money) => sendOnceFor())
export function onceFor(card: Card, what: string): ReturnType<typeof sendOnce> {
  const read = money.of(card)
  return (read ? pressesOf(read) : sendOnceFor())(what)
}

/** What may stand in his account twice: months that were marked paid beside a payment or a receipt as large. */
export const twiceOf = recordOf(({ payments, ledger, receipts }: Money) =>
  countedTwice(payments, ledger, receipts),
)

interface Line {
  id: string
  icon: string
  title: unknown
  summary(read: Money): unknown
  asks?(read: Money): boolean
  tools?(read: Money): unknown
  body(read: Money): unknown
}

/** A line of the card's money. It tells a failed read, and shows nothing that could be written from it. */
export function moneyLine(card: Card, line: Line) {
  const read = money.of(card)
  return fold({
    id: line.id,
    icon: line.icon,
    title: line.title,
    summary: money.gist(card, line.summary),
    asks: !!read && !!line.asks?.(read),
    tools: read && line.tools?.(read),
    body: () => money.view(card, 'הנתונים הכספיים לא נטענו', line.body),
  })
}
