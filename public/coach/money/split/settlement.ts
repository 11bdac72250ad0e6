/**
 * The window that shows what a senior coach and their deputies owe each other. The database computes it from the
 * receipts, with the same result for both sides. The senior coach records payments between them.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Procedures, Tables } from '../../../../backend/client/client.ts'
import { counted, number } from '../../../../domain/numbers.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { parts, reading } from '../../../rows/reading.ts'
import { ask, askNumber } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { firstFew } from '../../../ui/first-few.ts'
import { keyFigures } from '../../../ui/key-figures.ts'
import { listRow } from '../../../ui/list-row.ts'
import { empty } from '../../../ui/loading.ts'
import { inShekels } from '../../../ui/numbers.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { requireEdit } from '../../edit-rights.ts'
import { onlyEarns, panel, settlementTitle } from '../../state.ts'
import { prove } from '../../team/invitation/section.ts'
import './settlement.css'

/**
 * Loads balances, receipts, payments and expected shares together, and draws them as one sheet.
 * Each opening has its own `Settlement` object, which is handed to every load, view and action, so
 * that an action reloads the window it was pressed in. Recording or confirming a payment is a call
 * to the database followed by such a reload; no amount is adjusted here. In a balance, a positive
 * `net` means that the senior coach owes the deputy, and a negative one the reverse. The signed-in
 * coach may be on either side, so the code compares `senior_email` with their address before it
 * words or signs anything.
 */
type Balance = Tables['v_split_balance']['row']
type Share = Tables['v_split_ledger']['row']
type Expected = Procedures['expected_shares']['result'][number]

type Passed = Tables['split_settlements']['row']

/** How many receipts load at first. A button loads the older ones. */
const NEWEST = 60

interface Settlement {
  /** Whether the older receipts were requested too. */
  isWhole: boolean
}

/**
 * Without the balances the whole read fails. The other three go through `part` under a label of
 * their own and fall back to an empty list, so that one failure among them doesn't hide the
 * balances.
 */
const settlement = reading(async ({ isWhole }: Settlement) => {
  const { part, gathered } = parts()
  // The id settles the order of receipts from the same day, so that the limit cuts the list at a
  // definite place.
  const shares = sb.from('v_split_ledger').select().order('receipt_date', 'desc').order('receipt_id', 'desc')
  const [balances, ledger, passed, expected] = await Promise.all([
    sb.from('v_split_balance').select(),
    isWhole ? shares : shares.limit(NEWEST),
    sb.from('split_settlements').select().order('settled_at', 'desc').order('id', 'desc'),
    sb.rpc('expected_shares'),
  ])
  if (balances.error) return balances
  return gathered({
    balances: balances.data,
    ledger: part('פירוט הקבלות', ledger) ?? [],
    passed: part('מה ששולם ביניכם', passed) ?? [],
    expected: part('מה שצפוי', expected) ?? [],
  })
})

export function openSettlement(): void {
  // A new object for each opening, so the window starts with the newest receipts again.
  const of: Settlement = { isWhole: false }
  void settlement.load(of)
  const { icon, text } = settlementTitle()
  openSheet({ title: `${icon} ${text}`, layout: 'side' }, () =>
    settlement.view(of, 'לא ניתן לטעון את ההתחשבנות.', ({ balances, ledger, passed, expected }) => [
      balances.length ? shares(of, balances, ledger, passed) : noShares(),
      expectedShares(expected),
    ]),
  )
}

const noShares = (): TemplateResult =>
  empty({
    text: 'עדיין אין קבלות עם חלוקה.',
    more: onlyEarns()
      ? 'ברגע שהמאמן יגדיר לך אחוז ותונפק קבלה, החלק שלך יופיע כאן.'
      : 'הגדר אחוז בכרטיס המתאמן, וכל קבלה שתונפק מכאן והלאה תיכנס להתחשבנות.',
  })

const shares = (
  of: Settlement,
  balances: readonly Balance[],
  ledger: readonly Share[],
  passed: readonly Passed[],
): TemplateResult => {
  // With a single balance, its card already names the other coach, and the rows leave the name
  // out.
  const ofSeveral = balances.length > 1
  const { shown, more } = firstFew(of, ledger, NEWEST, 'קבלות')
  const readAll = async () => {
    // Changes the object instead of making a new one, because the open sheet reads its data
    // through this one. The flag has to be set before the load, which uses it to drop the limit.
    of.isWhole = true
    await settlement.load(of)
  }
  // A full batch of 60 receipts means that there may be older ones, so the button for them
  // appears. With 59, everything has already been loaded.
  return html`
    <p class="quiet">מחושב מקבלות שלא בוטלו, לפי האחוז שנשמר על כל קבלה.</p>
    ${balances.map((balance) => balanceCard(of, balance))}
    ${
      ledger.length
        ? html`
          <h3>פירוט קבלות</h3>
          <ul class="list">${shown.map((share) => receiptRow(share, ofSeveral))}</ul>
          ${more}
          ${!of.isWhole && ledger.length === NEWEST ? html`<button class="button bare" @click=${press(readAll)}>קבלות קודמות</button>` : nothing}`
        : nothing
    }
    ${passed.length ? html`<h3>מה ששולם ביניכם</h3><ul class="list">${passed.map((row) => passedRow(of, row, ofSeveral))}</ul>` : nothing}`
}

/** Renders the address of the other coach. */
const partner = ({ senior_email, deputy_email }: Pick<Balance, 'senior_email' | 'deputy_email'>) =>
  html`<bdi dir="ltr">${senior_email === panel.coachEmail ? deputy_email : senior_email}</bdi>`

/** Formats an amount in whole shekels. Less than half a shekel counts as balanced. */
const rounded = (amount: number | null): string => inShekels(Math.round(amount ?? 0))
/**
 * Fits the rounding above: 0.4 would be shown as 0 and counts as balanced, while 0.5 is shown as 1
 * and doesn't. If one of the two changes, the other has to follow.
 */
const BALANCED = 0.5

function balanceCard(of: Settlement, balance: Balance): TemplateResult {
  const { receipts_count, cancelled_count, gross } = balance
  const isMine = balance.senior_email === panel.coachEmail
  const net = balance.net ?? 0
  const unconfirmed = balance.unconfirmed_debt ?? 0
  // Turns `net` to the viewer's side. With a net of 120, the senior coach sees 120 to pay and 0 to
  // receive, and the deputy sees 0 to pay and 120 to receive. At most one of the two is above 0.
  const iOwe = Math.max(isMine ? net : -net, 0)
  const owedToMe = Math.max(isMine ? -net : net, 0)
  const isBalanced = Math.abs(net) < BALANCED
  // Balanced has to be tested first: a debt of 0.3 is still truthy, and would otherwise be shown
  // as a debt of 0.
  const first = isBalanced
    ? { value: '✓ 0 ₪', label: 'מאוזן', tone: 'good' }
    : iOwe
      ? { value: rounded(iOwe), label: 'חוב', tone: 'warn' }
      : { value: rounded(owedToMe), label: 'זכות', tone: 'good' }
  // Only the senior coach gets buttons, and only while something is open. The sign of `net`
  // decides whether the button says that money was paid to the deputy or received from them.
  return html`
    <section class="card settlement">
      <header>
        <h3>${partner(balance)}</h3>
        <small class="quiet">${counted(receipts_count ?? 0, 'קבלה אחת', 'קבלות')} · ${rounded(gross)}</small>
      </header>
      ${keyFigures(first, [
        { value: rounded(iOwe), label: 'לשלם' },
        { value: rounded(owedToMe), label: 'לקבל' },
      ])}
      <p class="quiet">
        מגיע לסגן ${rounded(balance.owed_to_deputy)} · שולם ${rounded(balance.paid_to_deputy)}<br>
        הסגן גבה וחייב ${rounded(balance.owed_to_senior)} · העביר ${rounded(balance.paid_to_senior)}
        ${unconfirmed >= BALANCED ? html`<br>עוד ${rounded(unconfirmed)} ייכנסו לחוב של הסגן רק אחרי שיאשר את מה ששולם לו` : nothing}
        ${cancelled_count ? html`<br>${counted(cancelled_count ?? 0, 'קבלה מבוטלת אחת ירדה', 'קבלות מבוטלות ירדו')} מהחישוב` : nothing}
      </p>
      ${
        !isMine
          ? html`<p class="quiet">רק המאמן הבכיר רושם התחשבנות.</p>`
          : isBalanced
            ? nothing
            : html`
              <div class="buttons">
                <button class="button" @click=${press(() => settlePart(of, balance))}>חלקי</button>
                <button class="button" @click=${press(() => settle(of, balance))}>
                  ${net > 0 ? `✓ שילמתי לסגן ${rounded(net)}` : `✓ קיבלתי מהסגן ${rounded(-net)}`}
                </button>
              </div>`
      }
    </section>`
}

/** `ofSeveral`: the list covers several people, so each row names the other coach. */
const receiptRow = (share: Share, ofSeveral: boolean): TemplateResult =>
  listRow({
    title: html`<bdi>${share.client_name || share.client_email}</bdi>`,
    note: html`${date(share.receipt_date!)} · ${rounded(share.amount)} · ${number(share.pct ?? 0)}%`,
    more: ofSeveral && partner(share),
    value: rounded(share.deputy_share),
    tone: !share.cancelled && share.collector === 'deputy' ? 'warn' : undefined,
    gone: share.cancelled ?? false,
  })

/** Renders a payment between the two coaches, with its exact amount. */
function passedRow(of: Settlement, payment: Passed, ofSeveral: boolean) {
  const { senior_email, amount, direction, settled_at, note, agreed_at } = payment
  const isMine = senior_email === panel.coachEmail
  // The same payment reads differently on each side, so the pair of titles is chosen by the viewer
  // and then one of them by the direction.
  const [toDeputy, toSenior] = isMine ? ['שילמתי לסגן', 'קיבלתי מהסגן'] : ['קיבלתי מהמאמן', 'העברתי למאמן']
  // Until `agreed_at` is set, the senior coach sees that the confirmation is missing, and the
  // deputy gets the button for it. This holds for payments in both directions.
  return listRow({
    title: direction === 'to_deputy' ? toDeputy : toSenior,
    note: html`${date(settled_at)}${note ? html` · <bdi>${note}</bdi>` : nothing}`,
    more: ofSeveral && partner(payment),
    value: inShekels(amount),
    left: isMine && !agreed_at ? 'הסגן עוד לא אישר' : undefined,
    actions:
      isMine || agreed_at
        ? undefined
        : html`<button class="button" @click=${press(() => confirm(of, payment))}>אשר</button>`,
  })
}

/** Until the deputy confirms a payment, it can't make them owe the senior coach anything. */
async function confirm(of: Settlement, { id }: Passed): Promise<void> {
  const answer = await sb.rpc('agree_to_payment', { p_id: id })
  if (!succeeded(answer)) return
  if (answer.data === 'unproved') return prove()
  toast('התשלום אושר ✓')
  // The confirmation can change the balance as well as this row, so everything is read again.
  await settlement.load(of)
}

/** Renders the shares to expect if the trainees renew and pay. */
function expectedShares(expected: readonly Expected[]): unknown {
  if (!expected.length) return nothing
  // A price of 400 at 25% gives 400 × 25 / 100 = 100. Without a price the row says so and its
  // value is 0. The missing agreement is mentioned only where the deputy collects.
  return html`
    <h3>צפוי בחידוש הבא</h3>
    <p class="quiet">לפי המחיר והאחוז שהוגדרו. נכנס להתחשבנות רק כשתונפק קבלה.</p>
    <ul class="list">${expected.map(({ client_name, price, deputy_pct, collector, is_agreed }) => {
      const percent = deputy_pct ?? 0
      const asked = is_agreed ? '' : ' · ממתין לאישור הסגן בכרטיס המתאמן'
      const collects = collector === 'deputy' ? ` · הסגן גובה${asked}` : ''
      return listRow({
        title: html`<bdi>${client_name}</bdi>`,
        note: `${price ? rounded(price) : 'אין מחיר'} · ${number(percent)}%${collects}`,
        value: rounded(((price ?? 0) * percent) / 100),
      })
    })}</ul>`
}

async function settlePart(of: Settlement, balance: Balance): Promise<void> {
  if (!requireEdit()) return
  const part = await askNumber('סכום חלקי (₪):', { unit: '₪', money: true })
  // A null `part` means the whole balance to `settle`, so a cancelled question has to stop here.
  // Otherwise cancelling would lead on to settling everything.
  if (part !== null) await settle(of, balance, part)
}

/**
 * Records a payment of the whole balance, or of `part`. Asks first, because it can't be taken back. If the balance has
 * changed on the server, records nothing.
 */
async function settle(
  of: Settlement,
  { deputy_email, net }: Balance,
  part: number | null = null,
): Promise<void> {
  if (!requireEdit()) return
  // Refuses what comes to less than one hundredth of a shekel after rounding: 0.004 becomes 0 and
  // is refused, 0.01 becomes 1 and passes. The negated comparison also catches NaN.
  if (part !== null && !(Math.round(part * 100) > 0)) return toast('סכום לא תקין', 'err')
  // The sign is dropped before rounding, because `Math.round` takes -2.5 to -2 but 2.5 to 3. The
  // question thus names the same sum as the button. A part is shown exactly as typed, not in whole
  // shekels.
  const sum = part === null ? rounded(Math.abs(net ?? 0)) : inShekels(part)
  const question = (net ?? 0) > 0 ? `שילמת ${sum} אל ${deputy_email}?` : `קיבלת ${sum} מאת ${deputy_email}?`
  const isSure = await ask(`${question}\nהתשלום יירשם אצל שניכם, ואי אפשר לבטל אותו.`, {
    yes: 'כן, רשום',
    no: 'ביטול',
  })
  if (!isSure) return
  // `p_shown` is the unrounded balance that the coach was looking at, for the comparison with the
  // current one. The direction of a part isn't sent separately; the question takes it from the
  // sign of `net`.
  const payment = { p_deputy: deputy_email, p_shown: net, p_part: part }
  if (succeeded(await once(sb.rpc('settle_with_deputy', payment)))) toast('ההתחשבנות נרשמה ✓')
  // Reloads after a failure too, since a balance that has changed meanwhile is a reason for one.
  void settlement.load(of)
}
