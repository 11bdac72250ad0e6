/** Lists the packages that the studio sells. The trainee requests one, and the studio's owner approves it. */
import { html, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../../backend/client/client.ts'
import { packageSize } from '../../../../domain/studio/packages.ts'
import { sumText } from '../../../../domain/sums.ts'
import { sb } from '../../../backend.ts'
import { isByRules } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { parts, reading } from '../../../rows/reading.ts'
import { press } from '../../../ui/button.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { listRow } from '../../../ui/list-row.ts'
import { empty } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { app } from '../../state.ts'

/**
 * Reads the studio's active packages together with the trainee's open requests, and shows both in
 * a sheet. Each opening has its own object as the key under which the result is loaded, viewed and
 * changed. A request is inserted as an order with the status `requested`. If that works, the
 * package's name joins the loaded requests and the sheet closes; if not, the catalogue loads
 * again. Requests are matched to packages by name, not by id.
 */
type Package = Tables['studio_packages']['row']

/**
 * The loader doesn't use its argument: the object only tells one opening from another.
 */
const catalog = reading(async (_opening: object) => {
  const [packages, asked] = await Promise.all([
    sb
      .from('studio_packages')
      .select()
      .eq('owner_email', app.clientData?.studio_owner_email ?? '')
      .eq('active', true)
      .order('id'),
    sb
      .from('studio_package_orders')
      .select('name')
      .eq('client_email', app.currentEmail)
      .eq('status', 'requested'),
  ])
  // Without packages there is nothing to show, so this error ends the loading. A failed list of
  // requests counts as empty, and each package then keeps its button.
  if (packages.error) return packages
  const { part, gathered } = parts()
  // Without this list, the database still refuses a second request for the same package.
  // The studio can extend only its own trainees' coaching.
  const { coach_email, studio_owner_email } = app.clientData ?? {}
  const offered = packages.data.filter(({ kind }) => kind !== 'period' || coach_email === studio_owner_email)
  return gathered({ packages: offered, asked: part('הבקשות ששלחת', asked) ?? [] })
})

export function openPackageCatalog(): void {
  // A new object for each opening, so the sheet asks the database again and doesn't show what an
  // earlier opening loaded.
  const opening = {}
  void catalog.load(opening)
  // The callback for a request mentions `sheet` before the constant is set. That works because it
  // is read only when a button is pressed, after `openSheet` has returned.
  const sheet = openSheet(
    { title: '🎟️ חבילות', note: 'בחר חבילה לחידוש/התחלה — הבקשה תישלח לבעל הסטודיו לאישור.' },
    () =>
      catalog.view(
        opening,
        'החבילות לא נטענו',
        ({ packages, asked }) =>
          packages.length
            ? html`<ul class="list">${packages.map((one) =>
                row(
                  one,
                  asked.some(({ name }) => name === one.name),
                  () => requestPackage(opening, sheet, one),
                ),
              )}</ul>`
            : empty({ icon: '🎟️', text: 'אין חבילות זמינות כרגע.' }),
        3,
      ),
  )
}

const row = (one: Package, isAsked: boolean, ask: () => unknown): TemplateResult =>
  listRow({
    title: html`<bdi>${one.name}</bdi>`,
    note: html`<span class=${`tone ${one.kind === 'sessions' ? 'gold' : 'good'}`}>${packageSize(one)}</span> · ₪${sumText(one.price ?? 0)}`,
    actions: isAsked
      ? html`<span class="chip warn">⏳ ממתין לאישור</span>`
      : html`<button class="button" @click=${press(ask)}>בקש</button>`,
  })

async function requestPackage(opening: object, sheet: Dialog, { id, name }: Package): Promise<void> {
  const owner_email = app.clientData?.studio_owner_email ?? ''
  // Refers to the package by id alone. Its price and size aren't sent along.
  const order = { owner_email, client_email: app.currentEmail, package_id: id, status: 'requested' }
  const { error } = await once(sb.from('studio_package_orders').insert(order))
  if (error) {
    // A refusal by the row rules gets only the general words. Other errors add their own message.
    const why = isByRules(error) ? '' : `: ${error.message}`
    toast(`שגיאה בשליחת הבקשה${why}`, 'err', { seconds: 4 })
    // It may have been requested on another device, or removed from the catalogue.
    return void catalog.load(opening)
  }
  // Marks the package as requested without loading again. The name is enough, as it is the only
  // column that was selected.
  catalog.change(opening, (read) => ({ ...read, asked: [...read.asked, { name }] }))
  toast('הבקשה נשלחה לבעל הסטודיו ✓')
  await sheet.close()
}
