/** The signed-in user's AI credits: reads the balance, charges for AI builds, and refunds failed ones. */
import { sb } from '../../backend.ts'
import { whenOnline } from '../../device/connection.ts'
import { isTemporary } from '../../rows/answers.ts'
import { once, repeatable } from '../../rows/once.ts'
import { mapAnswer, reading } from '../../rows/reading.ts'
import { untilAnswered } from '../../rows/until-answered.ts'
import { ask, tell } from '../../ui/ask.ts'
import { toast } from '../../ui/toast.ts'

export const wallet = {
  /** The coach who owns the wallet. Empty for trainees: their balance is stored in their own row. */
  coachEmail: '',
  /** The last known balance. Null means "not read", which is not the same as 0. */
  get balance(): number | null {
    return balances.of(wallet) ?? null
  },
}

const balances = reading(async ({ coachEmail }: { coachEmail: string }) =>
  mapAnswer(
    await sb.from('coach_tokens').select('balance').eq('coach_email', coachEmail).maybeOne(),
    (row) => row?.balance ?? 0,
  ),
)

export interface Cost {
  amount: number
  /** Name in the credit history, such as "תוכנית אימון". */
  label: string
  kind: string
}

/** One payment. Each build keeps its own, so that two builds that fail at once are both refunded. */
export interface Charge {
  spendId: number
  amount: number
}

interface Booked {
  ok: boolean
  balance: number
  spend_id?: number
  reason?: string
}

/** Reads a coach's balance. Returns false if that failed. */
export async function loadBalance(coachEmail: string): Promise<boolean> {
  wallet.coachEmail = coachEmail
  await balances.load(wallet)
  return !balances.lastFailure(wallet)
}

/**
 * Returns whether the coach has less than `amount`. Reads a low balance again, because the platform's owner may have
 * granted credits in the meantime. False for trainees: only the charge itself checks their balance.
 */
export async function lacksCredits(amount: number): Promise<boolean> {
  const isTooLow = () => wallet.balance !== null && wallet.balance < amount
  if (!wallet.coachEmail || !isTooLow()) return false
  await loadBalance(wallet.coachEmail)
  return isTooLow()
}

/** Sets the balance that this page shows, for example a trainee's, which comes with the trainee's own row. */
export const setBalance = (balance: number): void => balances.know(wallet, balance)

const spending = ({ amount, label, kind }: Cost) =>
  sb.rpc('spend_tokens', { p_amount: amount, p_label: label, p_kind: kind })

/** Charges for something that the user already has. They keep it even if their balance is too low. */
export async function chargeDelivered(cost: Cost): Promise<void> {
  const { data } = await untilAnswered(repeatable(spending(cost)))
  if (data) setBalance((data as Booked).balance)
}

/**
 * Charges credits in advance. Returns null if nothing was charged; the user has been told why. If the balance isn't
 * known here, the server decides whether it is enough. `what` identifies the purchase among several at the same time: after a
 * lost answer, pressing again for the same thing doesn't charge again.
 */
export async function deductTokens(cost: Cost, what: string): Promise<Charge | null> {
  const { amount } = cost
  if (await lacksCredits(amount)) return offerShop(cost)
  const { data, error } = await once(spending(cost), { name: what, again: false })
  if (error) {
    await says.notCharged(error.message)
    return null
  }
  const booked = data as Booked
  setBalance(booked.balance)
  return booked.ok ? { spendId: booked.spend_id!, amount } : offerShop(cost)
}

/** The credit shop is a global function because the phone app replaces it with a notice of its own. */
const shop = globalThis as { openTokenShop?: () => unknown }

/** Sets how the credit shop opens. A page that sells credits calls it once. */
export function sellCredits(open: () => unknown): void {
  shop.openTokenShop = open
}

/** Opens the credit shop. Returns false on pages that don't sell credits. */
export function openTokenShop(): boolean {
  shop.openTokenShop?.()
  return !!shop.openTokenShop
}

/** Tells the user why nothing was charged. Pages replace these messages with `setPaymentMessages`. */
const says = {
  notCharged: (why: string): unknown => tell(`שגיאה בעדכון טוקנים: ${why}`),
  lacking: null as ((label: string, balance: number) => unknown) | null,
}
export const setPaymentMessages = (words: Partial<typeof says>): unknown => Object.assign(says, words)

async function offerShop({ amount, label }: Cost): Promise<null> {
  if (says.lacking) {
    await says.lacking(label, wallet.balance ?? 0)
    return null
  }
  const lacking = `אין מספיק טוקנים לבניית ${label}.\nנדרש: ${amount} | נותר: ${wallet.balance}`
  if (!shop.openTokenShop) await tell(lacking)
  else if (await ask(`${lacking}\n\nלחץ אישור לרכישת טוקנים`)) shop.openTokenShop()
  return null
}

/** Ids of the charges that paid for a plan. Saving the plan with these ids closes the charges. */
export const idsOf = (charges: readonly (Charge | undefined)[]): number[] | undefined => {
  const ids = charges.flatMap((charge) => charge?.spendId ?? [])
  return ids.length ? ids : undefined
}

/** Makes a charge final. For results that the user gave up, or that are stored without the ids of their charges. */
export const closeCharge = ({ spendId }: Charge): Promise<unknown> =>
  untilAnswered(() => sb.rpc('close_charge', { p_spend_id: spendId }))

/** Refunds charges of earlier page visits whose build never finished. */
export async function refundOpenCharges(): Promise<void> {
  const { data } = await sb.rpc('refund_open_charges')
  const { refunded, balance } = (data ?? { refunded: 0 }) as { refunded: number; balance: number }
  if (!refunded) return
  setBalance(balance)
  toast(`${refunded} טוקנים הוחזרו על בנייה שלא הושלמה`, 'ok', { seconds: 8 })
}

/**
 * Outcome of a refund. `back`: refunded. `later`: will be refunded automatically. `stored`: not refunded, because the
 * paid result was stored after all, though the answer got lost.
 */
export type Refund = 'back' | 'stored' | 'later'

export const isStoredAfterAll = (name: BuiltName): string => `${name} — השמירה הצליחה בכל זאת. רענן את הדף`

const NOT_BUILT = { התוכנית: 'התוכנית לא נוצרה', התפריט: 'התפריט לא נוצר' }
/** What the AI builds for credits, in the form that fits into a Hebrew sentence. */
export type BuiltName = keyof typeof NOT_BUILT

/**
 * Refunds a charge. Without a connection, the refund follows when the connection is back, or at the latest when the page
 * is next opened.
 */
export async function refundTokens(charge: Charge, name: BuiltName): Promise<Refund> {
  const booked = await refund(charge, name)
  if (booked?.reason === 'stored') return 'stored'
  if (booked?.ok) toast(`${charge.amount} טוקנים הוחזרו — ${NOT_BUILT[name]}`)
  else toast(`${NOT_BUILT[name]} — הטוקנים יוחזרו אוטומטית בהמשך`, 'err', { seconds: 8 })
  return booked?.ok ? 'back' : 'later'
}

async function refund(charge: Charge, name: BuiltName): Promise<Booked | null> {
  const { data, error } = await sb.rpc('refund_own_tokens', { p_spend_id: charge.spendId })
  if (error && isTemporary(error))
    whenOnline(async () => {
      const late = await refund(charge, name)
      if (late?.reason === 'stored') toast(isStoredAfterAll(name), 'info', { seconds: 8 })
    })
  const booked = data as Booked | null
  if (booked?.ok) setBalance(booked.balance)
  return booked
}
