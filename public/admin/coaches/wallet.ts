/** A coach's AI credits: the balance, buttons to add to it or set it, and its history. */
import { html, type TemplateResult } from 'lit-html'
import { nameOf } from '../../../domain/address.ts'
import { number } from '../../../domain/numbers.ts'
import { sb } from '../../backend.ts'
import { isUnanswered, succeeded } from '../../rows/answers.ts'
import { once } from '../../rows/once.ts'
import { reading } from '../../rows/reading.ts'
import { coin } from '../../shared/credits/coin.ts'
import { movementRow } from '../../shared/credits/ledger.ts'
import { press } from '../../ui/button.ts'
import { changed } from '../../ui/draw.ts'
import { bindInput, numberInput } from '../../ui/field.ts'
import { recordOf } from '../../ui/sections.ts'
import { openSheet } from '../../ui/sheet.ts'
import { toast } from '../../ui/toast.ts'
import { type Coach, wholePage } from '../people.ts'

/** Balances by coach. A coach without a row has no wallet yet. */
export const wallets = reading(async (_: typeof wholePage) => {
  const { data, error } = await sb.from('coach_tokens').select('coach_email,balance')
  // A null balance in an existing row becomes 0. That keeps it apart from a coach without a row,
  // who has no entry in the map.
  return error
    ? { data: null, error }
    : { data: new Map(data.map((row) => [row.coach_email, row.balance ?? 0])), error: null }
})

/**
 * Undefined has two meanings: the balances haven't loaded, or they have and this coach has no
 * wallet. balanceShown tells them apart by asking whether the map exists.
 */
const balanceOf = (email: string): number | undefined => wallets.of(wholePage)?.get(email)

/**
 * The limits belong to the higher tone: 99 is bad, 100 and 299 are gold, and 300 is good.
 */
const toneOf = (balance: number): string => (balance < 100 ? 'bad' : balance < 300 ? 'gold' : 'good')

/**
 * A balance of 0 is a real value and appears as a number. The dash means no wallet, and the
 * ellipsis means not loaded.
 */
export function balanceShown(email: string): TemplateResult {
  const balance = balanceOf(email)
  return balance === undefined
    ? html`<span class="quiet">${wallets.of(wholePage) ? '—' : '…'}</span>`
    : html`<b class=${`num tone ${toneOf(balance)}`}>${number(balance)}</b>`
}

/**
 * Changes only the balance held in the page, after the server has accepted it. It fills a new Map,
 * so the one already handed out stays as it was.
 */
const setBalance = (email: string, balance: number): void =>
  wallets.change(wholePage, (known) => new Map(known).set(email, balance))

const PACKS = [1000, 3000, 11_000]

/**
 * Drawing and submitting look up the same record through the opening object, so the submit handler
 * sees what was typed. A new opening starts with an empty field.
 */
const typedOn = recordOf((_opening: object) => ({ balance: null as number | null }))

/** Shown only once the balances have loaded, because an unknown balance would look like an empty wallet. */
export const walletOf = (coach: Coach, opening: object): unknown =>
  wallets.view(wholePage, 'היתרות לא נטענו', () => wallet(coach, opening))

function wallet(coach: Coach, opening: object): TemplateResult {
  const typed = typedOn(opening)
  return html`
    <div class="row wrap wallet">
      <p>${coin} <span class="huge">${balanceShown(coach.email)}</span> <small class="quiet">טוקנים AI</small></p>
      <div class="buttons">
        ${PACKS.map((amount) => html`<button class="button" @click=${press(() => grantCoachTokens(coach, amount))}><bdi dir="ltr">+${number(amount)}</bdi></button>`)}
      </div>
      <form class="row" novalidate @submit=${press(() => setCoachTokensDirect(coach, opening))}>
        ${numberInput({
          label: 'קבע יתרה',
          placeholder: 'קבע יתרה',
          whole: true,
          min: 0,
          ...bindInput(typed, 'balance'),
        })}
        <button class="button">קבע</button>
        <button type="button" class="button bare" @click=${() => openCoachTokenHistory(coach)}>🧾 היסטוריה</button>
      </form>
    </div>`
}

async function grantCoachTokens({ email }: Coach, amount: number): Promise<void> {
  const grant = sb.rpc('grant_coach_tokens', { p_coach: email, p_tokens: amount })
  const answer = await once(grant)
  // On failure the shown balance stays untouched.
  if (!succeeded(answer)) return
  // Uses the total from the server, not the shown balance plus the amount. If 500 is shown but the
  // server already holds 700, granting 1000 must show 1700.
  const balance = answer.data!
  setBalance(email, balance)
  toast(`✓ ${amount === 1 ? 'נוסף טוקן אחד' : `נוספו ${number(amount)} טוקנים`} (סה"כ: ${number(balance)})`)
  void wallets.load(wholePage) // a repeated press gets the first one's answer, and the balance may have changed since
}

/** Sets the balance only if it is still the one shown: credits may have been bought since. */
async function setCoachTokensDirect({ email }: Coach, opening: object): Promise<void> {
  const typed = typedOn(opening)
  // An empty field becomes NaN, because treating it as 0 would wipe the balance. Fractions are
  // cut: 12.7 becomes 12.
  const balance = typed.balance === null ? Number.NaN : Math.trunc(typed.balance)
  // Written as a negated comparison because NaN >= 0 is false, so NaN is refused too. `balance <
  // 0` would let it through.
  if (!(balance >= 0)) return toast('הכנס מספר תקין', 'err')
  // A coach without a wallet is sent as 0. Balances that haven't loaded don't get this far, since
  // walletOf draws the form only after loading.
  const change = { p_coach: email, p_balance: balance, p_shown: balanceOf(email) ?? 0 }
  const answer = await once(sb.rpc('set_coach_tokens', change))
  // After a refusal the balances are read again, as the shown one may be out of date; without an
  // answer they aren't. Either way the typed number stays in the field for another try.
  if (!succeeded(answer)) return void (isUnanswered(answer) || wallets.load(wholePage))
  typed.balance = null
  setBalance(email, balance)
  changed()
  toast(`✓ יתרה קבועה ל${balance === 1 ? 'טוקן אחד' : `-${number(balance)} טוקנים`}`)
}

const MOST_ROWS = 200

/**
 * The id settles the order of movements with the same time, so the list and its cut at the newest
 * 200 rows are stable.
 */
const ledger = reading(({ email }: { email: string }) =>
  sb
    .from('token_usage')
    .select()
    .eq('coach_email', email)
    .order('created_at', 'desc')
    .order('id', 'desc')
    .limit(MOST_ROWS),
)

function openCoachTokenHistory(coach: Coach): void {
  const of = { email: coach.email }
  // Not awaited: the sheet opens at once, and ledger.view picks what to show for the state of the
  // reading.
  void ledger.load(of)
  openSheet({ title: `🧾 היסטוריית טוקנים — ${nameOf(coach)}`, layout: 'side' }, () =>
    ledger.view(of, `שגיאה: ${ledger.failure(of)?.message}`, (rows) =>
      rows.length
        ? html`<ul class="list">${rows.map(movementRow)}</ul>`
        : html`<p class="quiet">אין תנועות טוקנים</p>`,
    ),
  )
}
