/** The AI credits of whoever is signed in: what is left, paying for a build, and getting it back. */
import { sb } from '../../backend.ts'
import { ask, tell } from '../../ui/ask.ts'
import { changed } from '../../ui/draw.ts'
import { toast } from '../../ui/toast.ts'

/** `balance`: as this page last heard of it. Null: not read, which is not 0. */
export const wallet = { balance: null as number | null }

export interface Cost {
  amount: number
  /** As the ledger names it: "תוכנית אימון". */
  label: string
  kind: string
}

/** One payment. Each build keeps its own, so that two at once both get theirs back. */
interface Charge {
  spendId: number
  amount: number
}

interface Booked {
  ok: boolean
  balance: number
  spend_id?: number
}

/** False when it could not be read. */
export async function loadBalance(coachEmail: string): Promise<boolean> {
  const { data, error } = await sb
    .from('coach_tokens')
    .select('balance')
    .eq('coach_email', coachEmail)
    .maybeOne()
  if (!error) setBalance(data?.balance ?? 0)
  return !error
}

function setBalance(balance: number): void {
  wallet.balance = balance
  changed()
}

/** For what he has in hand already: where it can't be paid for, it stays his, and nobody is asked anything. */
export async function chargeDelivered({ amount, label, kind }: Cost): Promise<void> {
  const { data } = await sb.rpc('spend_tokens', { p_amount: amount, p_label: label, p_kind: kind })
  if (data) setBalance((data as Booked).balance)
}

/** Null when nothing was charged; he has been told why. A balance that is not known is the server's to judge. */
export async function deductTokens(cost: Cost): Promise<Charge | null> {
  const { amount, label, kind } = cost
  if (wallet.balance !== null && wallet.balance < amount) return offerShop(cost)
  const { data, error } = await sb.rpc('spend_tokens', { p_amount: amount, p_label: label, p_kind: kind })
  if (error) {
    await tell(`שגיאה בעדכון טוקנים: ${error.message}`)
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

async function offerShop({ amount, label }: Cost): Promise<null> {
  const lacking = `אין מספיק טוקנים לבניית ${label}.\nנדרש: ${amount} | נותר: ${wallet.balance}`
  if (!shop.openTokenShop) await tell(lacking)
  else if (await ask(`${lacking}\n\nלחץ אישור לרכישת טוקנים`)) shop.openTokenShop()
  return null
}

/** Gives a charge back, and says whether it did. `name`: what was not built, as in "התוכנית". */
export async function refundTokens({ spendId, amount }: Charge, name: string): Promise<boolean> {
  const { data } = await sb.rpc('refund_own_tokens', { p_spend_id: spendId })
  const booked = data as Booked | null
  if (!booked?.ok) {
    toast(`${name} לא נוצר — הטוקנים לא הוחזרו אוטומטית, פנה אלינו ונסדר`, 'err', { seconds: 8 })
    return false
  }
  setBalance(booked.balance)
  toast(`${amount} טוקנים הוחזרו — ${name} לא נוצר`)
  return true
}
