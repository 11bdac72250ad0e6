/** The AI credits of whoever is signed in: what is left, paying for a build, and getting it back. */
import { sb } from '../../backend.ts'
import { whenLineIsBack } from '../../device/line.ts'
import { newEntry, sendOnceFor } from '../../rows/once.ts'
import { made, reading } from '../../rows/reading.ts'
import { ask, tell } from '../../ui/ask.ts'
import { toast } from '../../ui/toast.ts'

export const wallet = {
  /** The coach whose wallet it is. A trainee's credits stand on his own row. */
  coachEmail: '',
  /** As this page last heard of it. Null: not read, which is not 0. */
  get balance(): number | null {
    return balances.of(wallet) ?? null
  },
}

const balances = reading(async ({ coachEmail }: { coachEmail: string }) =>
  made(
    await sb.from('coach_tokens').select('balance').eq('coach_email', coachEmail).maybeOne(),
    (row) => row?.balance ?? 0,
  ),
)

export interface Cost {
  amount: number
  /** As the ledger names it: "תוכנית אימון". */
  label: string
  kind: string
}

/** One payment. Each build keeps its own, so that two at once both get theirs back. */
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

/** False when it could not be read. */
export async function loadBalance(coachEmail: string): Promise<boolean> {
  wallet.coachEmail = coachEmail
  await balances.load(wallet)
  return !balances.trouble(wallet)
}

/** Also for whoever has his credits on a row of his own. */
export const setBalance = (balance: number): void => balances.know(wallet, balance)

const spend = ({ amount, label, kind }: Cost, entry: string) =>
  sb.rpc('spend_tokens', { p_amount: amount, p_label: label, p_kind: kind, p_entry: entry })

/** For what is there already: where it can't be paid for, it stays, and nobody is asked anything. */
export async function chargeDelivered(cost: Cost, entry = newEntry()): Promise<void> {
  const { data, error } = await spend(cost, entry)
  if (data) setBalance((data as Booked).balance)
  else if (!error?.status) whenLineIsBack(() => chargeDelivered(cost, entry))
}

/** Credits may go though no answer comes. So the next press for the same thing is the same charge, until one has come. */
const onceFor = sendOnceFor()

/**
 * Null when nothing was charged; whoever pays has been told why. A balance that is not known is the server's to judge.
 * `what`: names what is paid for, among all that may be on its way at once.
 */
export async function deductTokens(cost: Cost, what: string): Promise<Charge | null> {
  const { amount } = cost
  if (wallet.balance !== null && wallet.balance < amount) return offerShop(cost)
  const { data, error } = await onceFor(what)(cost, (entry) => spend(cost, entry))
  if (error) {
    await says.notCharged(error.message)
    return null
  }
  const booked = data as Booked
  setBalance(booked.balance)
  return booked.ok ? { spendId: booked.spend_id!, amount } : offerShop(cost)
}

/** Pages that sell credits open their shop by this name; the phone app answers it with a notice of its own. */
const shop = globalThis as { openTokenShop?: () => unknown }

/** Said once, by a page that sells them. */
export function sellCredits(open: () => unknown): void {
  shop.openTokenShop = open
}

/** False where none are sold. */
export function openTokenShop(): boolean {
  shop.openTokenShop?.()
  return !!shop.openTokenShop
}

/** How a page tells that nothing was paid, where it has words of its own. */
const says = {
  notCharged: (why: string): unknown => tell(`שגיאה בעדכון טוקנים: ${why}`),
  lacking: null as ((label: string, balance: number) => unknown) | null,
}
export const payWithWords = (words: Partial<typeof says>): unknown => Object.assign(says, words)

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

/** For the row that is stored with what they paid: it closes them. */
export const idsOf = (charges: readonly (Charge | undefined)[]): number[] | undefined => {
  const ids = charges.flatMap((charge) => charge?.spendId ?? [])
  return ids.length ? ids : undefined
}

/** The charge stands: its result was given up, or is stored where no row takes charges along. */
export async function closeCharge(charge: Charge): Promise<void> {
  const { error } = await sb.rpc('close_charge', { p_spend_id: charge.spendId })
  if (error && !error.status) whenLineIsBack(() => closeCharge(charge))
}

/** What an earlier page paid for, and nobody got. */
export async function refundOpenCharges(): Promise<void> {
  const { data } = await sb.rpc('refund_open_charges')
  const { refunded } = (data ?? { refunded: 0 }) as { refunded: number }
  if (refunded) toast(`${refunded} טוקנים הוחזרו על בנייה שלא הושלמה`, 'ok', { seconds: 8 })
}

/** What became of a charge: `stored` is the result that it paid for, though its page heard no answer. */
export type Refund = 'back' | 'stored' | 'later'

export const isStoredAfterAll = (name: BuiltName): string => `${name} — השמירה הצליחה בכל זאת. רענן את הדף`

const NOT_BUILT = { התוכנית: 'התוכנית לא נוצרה', התפריט: 'התפריט לא נוצר' }
/** What the AI builds for credits, by its name in a sentence. */
export type BuiltName = keyof typeof NOT_BUILT

/**
 * Gives a charge back. Without a line it is given back later, at the latest
 * when the page begins anew.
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
  if (error && !error.status)
    whenLineIsBack(async () => {
      const late = await refund(charge, name)
      if (late?.reason === 'stored') toast(isStoredAfterAll(name), 'info', { seconds: 8 })
    })
  const booked = data as Booked | null
  if (booked?.ok) setBalance(booked.balance)
  return booked
}
