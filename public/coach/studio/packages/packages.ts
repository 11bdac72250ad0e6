/** The packages that a studio sells, and requests for them. The database adds each to what the trainee has, once. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Answer, Tables } from '../../../../backend/client/client.ts'
import { emptySaved } from '../../../../domain/draft.ts'
import {
  PACKAGE_KINDS,
  type PackageKind,
  packageCount,
  packageSize,
} from '../../../../domain/studio/packages.ts'
import { sumText } from '../../../../domain/sums.ts'
import { sb } from '../../../backend.ts'
import { isUnanswered, succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { type Incomplete, parts, reading } from '../../../rows/reading.ts'
import { ask, choose } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { update } from '../../../ui/draw.ts'
import { bindInput, moneyField, numberField, textField } from '../../../ui/field.ts'
import { foldCard } from '../../../ui/fold.ts'
import { closeIcon } from '../../../ui/icons.ts'
import { listRow } from '../../../ui/list-row.ts'
import { empty } from '../../../ui/loading.ts'
import { choice } from '../../../ui/tabs.ts'
import { toast } from '../../../ui/toast.ts'
import { requireEdit } from '../../edit-rights.ts'
import { panel } from '../../state.ts'
import { loadClients } from '../../trainees.ts'
import { howToJoin, isMine, loadStudioPeople, studioPersonName } from '../people.ts'
import { loadStudioWaiting, studio } from '../studio.ts'

export type Package = Tables['studio_packages']['row']
type Order = Tables['studio_package_orders']['row']

/** A list is null if it failed to load. The other one is shown all the same. */
interface Catalog {
  packages: Package[] | null
  requests: Order[] | null
}

/**
 * Reads the catalogue and the open requests together. Inactive packages are included here, unlike
 * in the sheet that gives a package, because the owner manages them in this list.
 */
const catalog = reading(async (of: typeof studio): Promise<Answer<Catalog> | Incomplete<Catalog>> => {
  const [packages, requests] = await Promise.all([
    sb.from('studio_packages').select().eq('owner_email', panel.coachEmail).order('id'),
    sb
      .from('studio_package_orders')
      .select()
      .eq('owner_email', panel.coachEmail)
      .eq('status', 'requested')
      .order('created_at', 'desc'),
  ])
  // Only when both lists fail is the whole read a failure. With one of them, the tab can still be
  // drawn.
  if (packages.error && requests.error) return packages
  // The lists from the previous read serve as a fallback, so a failed refresh of one doesn't empty
  // what was on the screen. Using `catalog` inside its own reader works because the reader runs
  // only after the constant is set.
  const known = catalog.of(of)
  const { part, gathered } = parts()
  return gathered({
    packages: part('החבילות', packages, known?.packages),
    requests: part('הבקשות', requests, known?.requests),
  })
})

/**
 * Also loads the people, whom the rows need for their names and `isCharged` for telling whose
 * trainee it is. Rejecting or approving a request calls this again, so that what is waiting stays
 * in step with the list.
 */
export const loadStudioPackages = (): unknown =>
  Promise.all([catalog.load(studio), loadStudioPeople(), loadStudioWaiting()])

interface Form {
  name: string
  kind: PackageKind
  /**
   * Number of sessions or of months, depending on `kind`. Null while the field is empty.
   */
  count: number | null
  price: number | null
}
/**
 * Takes the kind as a parameter so that the form can be emptied without switching back to
 * sessions.
 */
const blank = (kind: PackageKind = 'sessions'): Form => ({ name: '', kind, count: null, price: null })

const adding = blank()

/**
 * Keeps null apart from an empty list: null says that loading failed, while an empty list shows
 * its own text. For the same reason the form opens on `=== 0` and not on a falsy length, which
 * would also open it after a failure.
 */
export const packagesView = (): unknown =>
  catalog.view(
    studio,
    'החבילות לא נטענו',
    ({ packages, requests }) => html`
      <section class="card">
        <h2>📥 בקשות חבילה ממתינות</h2>
        ${
          requests?.length
            ? html`<ul class="list">${requests.map(request)}</ul>`
            : html`<p class="quiet">${requests ? (howToJoin() ?? '✓ אין בקשות ממתינות') : 'הבקשות לא נטענו'}</p>`
        }
      </section>
      <section class="card">
        <h2>🎟️ קטלוג החבילות שלי</h2>
        <p class="quiet">חבילות שהלקוחות שלך יכולים להתחיל/לחדש לפיהן. אימונים = כרטיסיית ניקוב · ליווי = תקופה.</p>
        ${
          packages?.length
            ? html`<ul class="list">${packages.map(offer)}</ul>`
            : packages
              ? empty({ icon: '🎟️', text: 'אין חבילות עדיין' })
              : html`<p class="quiet">החבילות לא נטענו</p>`
        }
      </section>
      ${foldCard({ id: 'studio-package', icon: '➕', title: 'חבילה חדשה', startsOpen: packages?.length === 0, body: form })}`,
    5,
  )

/** Renders an open request. The first one's button is highlighted. */
const request = (order: Order, index: number): TemplateResult =>
  listRow({
    title: html`<bdi>${studioPersonName(order.client_email)}</bdi> · <bdi>${order.name}</bdi>`,
    note: `(${packageCount(order)} · ₪${sumText(order.price ?? 0)})`,
    actions: html`
      <button class="button" @click=${press(() => rejectPackageOrder(order))}>דחה</button>
      <button class=${`button ${index ? '' : 'main'}`} @click=${press(() => approvePackageOrder(order))}>אשר והחל</button>`,
  })

/**
 * Only an explicit false counts as inactive, so a package with null there isn't marked. A missing
 * price is shown as 0.
 */
const offer = (one: Package): TemplateResult =>
  listRow({
    title: html`<bdi>${one.name}</bdi>`,
    note: html`
      <span class=${`tone ${one.kind === 'sessions' ? 'gold' : 'good'}`}>${packageSize(one)}</span>${one.active === false ? ' (לא פעיל)' : nothing}`,
    value: `₪${sumText(one.price ?? 0)}`,
    actions: html`<button class="button bare icon" aria-label=${`מחק: ${one.name}`} @click=${press(() => deleteStudioPackage(one))}>${closeIcon}</button>`,
  })

/**
 * Both kinds share one number field, and only its label follows the kind. A 10 typed as sessions
 * therefore stays and reads as 10 months after a switch.
 */
function form(): TemplateResult {
  const { kind } = adding
  const unit = kind === 'sessions' ? 'מס׳ אימונים' : 'מס׳ חודשים'
  return html`
    <form class="stack" novalidate @submit=${press(addStudioPackage)}>
      ${textField({ label: 'שם החבילה', maxLength: 60, ...bindInput(adding, 'name') })}
      ${choice({ label: 'סוג החבילה', unseen: true, chosen: kind, choices: PACKAGE_KINDS, choose: (kind) => update(adding, { kind }) })}
      <div class="grid" style="--min: 8.125rem">
        ${numberField({ label: unit, whole: true, min: 1, ...bindInput(adding, 'count') })}
        ${moneyField({ label: 'מחיר ₪', whole: true, min: 0, ...bindInput(adding, 'price') })}
      </div>
      <button class="button">+ הוסף חבילה</button>
    </form>`
}

async function addStudioPackage(): Promise<void> {
  if (!requireEdit()) return
  // A copy of what is sent, since the fields can change during the call. It is also what
  // `emptySaved` receives below.
  const sent = { ...adding }
  const { kind, count, price } = sent
  const name = sent.name.trim()
  if (!name) return toast('הזן שם חבילה', 'err')
  // `!count` covers both an empty field and 0, and the second test covers negative numbers.
  if (!count || count < 1) return toast(kind === 'sessions' ? 'הזן מס׳ אימונים' : 'הזן מס׳ חודשים', 'err')
  // Exactly one of the two amounts is filled. A count of 3 with kind 'period' becomes sessions 0
  // and months 3. An empty price is stored as 0, which `isCharged` later treats as free.
  const row = {
    owner_email: panel.coachEmail,
    name,
    kind,
    sessions: kind === 'sessions' ? count : 0,
    months: kind === 'period' ? count : 0,
    price: price ?? 0,
  }
  const answer = await once(sb.from('studio_packages').insert(row))
  // A failed insert leaves the form as typed for another try.
  if (!succeeded(answer)) return
  // Keeps the chosen kind, so several packages of one kind can be added in a row.
  emptySaved(adding, sent, blank(kind))
  await catalog.load(studio)
  toast('חבילה נוספה ✓')
}

async function deleteStudioPackage({ id }: Package): Promise<void> {
  const question = 'למחוק חבילה מהקטלוג?\nמי שכבר ביקש אותה יכול עדיין לקבל אותה.'
  if (!(await ask(question, { yes: 'מחק', no: 'השאר', danger: true }))) return
  // Asks for the id back, so that a package already deleted elsewhere gives an empty result
  // instead of looking like a success.
  const answer = await sb.from('studio_packages').delete().eq('id', id).returning('id')
  if (succeeded(answer, 'החבילה כבר נמחקה')) toast('נמחק')
  // Runs after a failure as well: if the package was already gone, its row has to leave the list.
  await catalog.load(studio)
}

/**
 * Shown by both approving and rejecting when the request is no longer open, for example after a
 * decision on another device.
 */
const DECIDED = 'הבקשה כבר טופלה'

/** Money is recorded only for the owner's own trainees: others pay their own coach. */
export const isCharged = ({ price }: Pick<Package, 'price'>, email: string): boolean =>
  !!price && isMine(email)

/** Asks whether the trainee has paid for a package. Null if the coach hasn't decided. */
export const askIfPaid = (name: string | null, email: string): Promise<boolean | null> =>
  choose(`להחיל "${name}" ל-${email}?`, [
    [true, 'החל, שולם'],
    [false, 'החל, לגבייה'],
  ])

/**
 * Lets the database apply the package and then loads the requests and the trainees again, because
 * both the list here and the trainee's balance have changed.
 */
async function approvePackageOrder(order: Order): Promise<void> {
  if (!requireEdit()) return
  const { id, name, client_email } = order
  // The question appears only when there is something to charge. A request for 250 from the
  // owner's own trainee gives true, false or null; a free one gives false at once, without a
  // question. Null means that the dialog was left, so nothing is sent.
  const isPaid = isCharged(order, client_email) && (await askIfPaid(name, client_email))
  if (isPaid === null) return
  const approval = sb.rpc('approve_package_order', { p_order: id, p_is_paid: isPaid })
  const answer = await once(approval)
  // Evaluated before the check for a missing answer, so that the coach is told of that failure
  // too.
  const isApplied = succeeded(answer, DECIDED)
  // Without an answer it isn't known whether the package was applied. The request stays on the
  // screen and can be approved again.
  if (isUnanswered(answer)) return
  // Also runs when the request was already decided, which removes the outdated row.
  await Promise.all([loadStudioPackages(), loadClients()])
  if (isApplied) toast('החבילה הוחלה ללקוח ✓')
}

async function rejectPackageOrder({ id }: Order): Promise<void> {
  // The condition on the status protects a decision made in the meantime: if the request was
  // approved elsewhere, no row matches and the approval stands. The empty result then leads to the
  // text in `DECIDED`.
  const answer = await sb
    .from('studio_package_orders')
    .update({ status: 'rejected' })
    .eq('id', id)
    .eq('status', 'requested')
    .returning('id')
  const isRejected = succeeded(answer, DECIDED)
  // Reloads in both cases, and the message of success comes only once the list is up to date.
  await loadStudioPackages()
  if (isRejected) toast('נדחה')
}
