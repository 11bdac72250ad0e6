/**
 * Requests for credits. A decision grants the credits and closes the request in one step. A rejection can be undone.
 */
import { html, type TemplateResult } from 'lit-html'
import { localPart } from '../../../domain/address.ts'
import { CREDIT_PACKS, creditsText } from '../../../domain/credits.ts'
import { counted } from '../../../domain/numbers.ts'
import { sb } from '../../backend.ts'
import { succeeded } from '../../rows/answers.ts'
import { press } from '../../ui/button.ts'
import { date } from '../../ui/dates.ts'
import { listRow } from '../../ui/list-row.ts'
import { inShekels } from '../../ui/numbers.ts'
import { toast } from '../../ui/toast.ts'
import { wallets } from '../coaches/wallet.ts'
import { wholePage } from '../people.ts'
import { freelancers, type TokenRequest, tokenRequests } from './waiting.ts'

/**
 * Splits one list of pending requests into those of coaches and those of self-serve trainees, and
 * sends the owner's decisions. `decide` handles approval, rejection and the undoing of a
 * rejection. When its change goes through, a decided request is taken out of the list at once; an
 * undone one, or one that was already handled, makes the list load again. An approval also reloads
 * the balances of the requester's kind.
 */
const isFreelancerRequest = ({ requester_kind }: TokenRequest): boolean => requester_kind === 'freelancer'

/** With `isMain`, the first request gets the screen's accent button. */
export const tokenRequestRows = (kind: 'coach' | 'freelancer', isMain: boolean): unknown =>
  tokenRequests.view(wholePage, 'הבקשות לא נטענו', (rows) => {
    // Comparing two booleans lets one filter serve both kinds. Whatever isn't marked `freelancer`
    // is listed with the coaches.
    const listed = rows.filter((request) => isFreelancerRequest(request) === (kind === 'freelancer'))
    return listed.length
      ? html`<ul class="list to-approve">${listed.map((request, index) => row(request, isMain && !index))}</ul>`
      : html`<p class="quiet">אין בקשות ממתינות</p>`
  })

/** The request comes from a coach's page, which could send anything. Marks what isn't one of the shop's packages. */
const isOdd = (request: TokenRequest): boolean =>
  !isFreelancerRequest(request) &&
  !CREDIT_PACKS.some(({ tokens, price }) => tokens === request.tokens && price === request.price)

/**
 * The mark on an odd request is just a notice: both buttons still work. A missing price is shown
 * as 0.
 */
const row = (request: TokenRequest, isNext: boolean): TemplateResult =>
  listRow({
    title: html`<bdi>${request.coach_name || localPart(request.coach_email)}</bdi>`,
    note: html`<bdi dir="ltr">${request.coach_email}</bdi><br>${creditsText(request.tokens)} · ${inShekels(request.price ?? 0)} · ${date(request.created_at)}`,
    more: isOdd(request) ? html`<span class="tone warn">⚠️ לא חבילה מהחנות</span>` : undefined,
    actions: html`
      <button class="button" @click=${press(() => decide(request, 'rejected'))}>✕ דחה</button>
      <button class=${`button ${isNext ? 'main' : ''}`} @click=${press(() => decide(request, 'approved'))}>✓ אשר</button>`,
  })

/**
 * `pending` puts a rejected request back, and is sent by the undo button of the toast.
 */
async function decide(request: TokenRequest, status: 'approved' | 'rejected' | 'pending'): Promise<void> {
  const answer = await sb.rpc('decide_token_request', { p_id: request.id, p_status: status })
  if (!succeeded(answer, 'הבקשה לא נמצאה')) return
  const { done, status: now } = answer.data!
  // This call changed nothing, and `now` is the status the request already has. Balances are read
  // too, since an earlier approval may have raised them.
  if (!done) {
    toast(now === 'approved' ? 'הבקשה כבר אושרה' : 'הבקשה כבר טופלה', 'info')
    return void Promise.all([tokenRequests.load(wholePage), readBalances(request)])
  }
  // The rejection had removed the row from the list, so it has to be loaded again to reappear.
  if (status === 'pending') return void tokenRequests.load(wholePage)
  tokenRequests.change(wholePage, (rows) => rows.filter(({ id }) => id !== request.id))
  if (status === 'rejected') {
    // Keeps the request itself, because its row is no longer in the list when the owner presses
    // undo.
    const back = () => void decide(request, 'pending')
    return toast('בקשה נדחתה', 'info', { action: { label: 'בטל', run: back } })
  }
  toast(`✓ ${counted(request.tokens, 'טוקן אחד נוסף ואושר', 'טוקנים נוספו ואושרו')}`)
  void readBalances(request)
}

/**
 * Self-serve balances are a column of the `freelancers` rows, while those of coaches are loaded
 * through `wallets`.
 */
const readBalances = (request: TokenRequest): Promise<unknown> =>
  isFreelancerRequest(request) ? freelancers.load(wholePage) : wallets.load(wholePage)

/**
 * Counts coaches' requests alone, and gives 0 before the list has loaded. The screen uses it to
 * decide whether the self-serve section below may have the accent button.
 */
export const requestCount = (): number =>
  (tokenRequests.of(wholePage) ?? []).filter((request) => !isFreelancerRequest(request)).length
