/** The sheet that gives a trainee a package from the catalogue, without an order from the trainee. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { counted } from '../../../../domain/numbers.ts'
import { packageSize } from '../../../../domain/studio/packages.ts'
import { sumText } from '../../../../domain/sums.ts'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { listRow } from '../../../ui/list-row.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { cardIsOpen, openCard } from '../../card.ts'
import { requireEdit } from '../../edit-rights.ts'
import { money } from '../../money.ts'
import { storedElsewhere } from '../../profile-form.ts'
import { panel } from '../../state.ts'
import { loadClients } from '../../trainees.ts'
import { correctBalance } from '../balance.ts'
import { isMember, isMine, loadStudioPeople, personOf, studioPersonName, updatePeople } from '../people.ts'
import { askIfPaid, isCharged, type Package } from './packages.ts'

export async function openAssignPackage(email: string): Promise<void> {
  if (!requireEdit()) return
  // Only the answer about the packages is examined. If the people fail to load, the sheet still
  // opens with whatever is known of the balance. Packages that are no longer active aren't
  // offered.
  const [{ data: packages, error }] = await Promise.all([
    sb.from('studio_packages').select().eq('owner_email', panel.coachEmail).eq('active', true).order('id'),
    loadStudioPeople(), // for the current balance
  ])
  if (error) return toast(`שגיאה: ${error.message}`, 'err')
  const none = 'קודם הגדר חבילות בקטלוג 🎟️'
  // The window is also where the owner corrects the punch card of members who have no trainee card here.
  if (!packages.length && (isMine(email) || !isMember(email))) return toast(none, 'err')
  // The content is a function, so it can be drawn again with a new balance after a correction. It
  // mentions `sheet` only inside the click handlers, which run after the constant is set. With an
  // empty catalogue the sheet shows just the holdings and the hint to define packages first.
  const sheet = openSheet({ title: `🎟️ חבילה ל-${studioPersonName(email)}` }, () => [
    holdings(email),
    html`<p class="quiet">${packages.length ? 'חבילת אימונים תתווסף לכרטיסייה · חבילת ליווי תאריך את תקופת הליווי.' : none}</p>`,
    html`<ul class="list">${packages.map((one) => row(email, one, () => assignPackage(sheet, email, one)))}</ul>`,
  ])
}

/** Renders what the person has now. Only the dot may end a line: the button leaves little room on a phone. */
function holdings(email: string): TemplateResult {
  // An undefined balance means that it isn't known, and shows a dash. Null means that the person
  // has no punch card, and counts as 0.
  const { sessions_remaining, coaching_end } = personOf(email)
  const balance =
    sessions_remaining === undefined ? '—' : counted(sessions_remaining ?? 0, 'אימון אחד', 'אימונים')
  return html`
    <p class="row quiet">
      <span class="grow">כרטיסייה: ${balance} · ליווי&nbsp;עד:&nbsp;${coaching_end ? date(coaching_end) : '—'}</span>
      ${isMember(email) ? html`<button class="button" @click=${press(() => correctBalance(email))}>תיקון יתרה</button>` : nothing}
    </p>`
}

/** Renders a package. Coaching periods are only for the owner's own trainees, because others have another coach. */
function row(email: string, one: Package, give: () => unknown): TemplateResult {
  const isForOwn = one.kind === 'period' && !isMine(email)
  // A period package for someone else's trainee stays in the list with its button disabled, and
  // the note says why.
  return listRow({
    title: html`<bdi>${one.name}</bdi>`,
    note: `${packageSize(one)} · ₪${sumText(one.price ?? 0)}${isForOwn ? ' · רק למתאמנים שלך' : ''}`,
    actions: html`<button class="button" ?disabled=${isForOwn} @click=${press(give)}>החל</button>`,
  })
}

async function assignPackage(sheet: Dialog, email: string, chosen: Package): Promise<void> {
  const { id, name } = chosen
  // Ends as true (paid), false (not recorded as paid) or null (cancelled). A package for 300 given
  // to the owner's own trainee asks about payment. A free one, or one for another coach's trainee,
  // asks only for confirmation: yes gives false and no gives null.
  const isPaid = isCharged(chosen, email)
    ? await askIfPaid(name, email)
    : (await ask(`להחיל "${name}" ל-${email}?`, { yes: 'החל' }))
      ? false
      : null
  // Compares with null, because false is a valid answer and must go on.
  if (isPaid === null) return
  const given = await once(sb.rpc('give_package', { p_client: email, p_package: id, p_is_paid: isPaid }))
  if (!succeeded(given, 'החבילה לא הוחלה')) return
  // Uses the balance and end date that the database returns instead of adding them up here, so a
  // change made elsewhere in the meantime is included.
  const now = given.data[0]!
  await sheet.close()
  // Spreads the known person first, so that only the balance changes and the other details stay.
  updatePeople([{ ...personOf(email), email, sessions_remaining: now.sessions_remaining }])
  // The open card can belong to someone else, since the sheet can be opened for any member. Only
  // the card of this trainee gets the new values.
  if (cardIsOpen() && openCard().email === email) {
    storedElsewhere(openCard(), {
      sessions_remaining: now.sessions_remaining,
      coaching_end: now.coaching_end!,
    })
    // The package may have added a charge or a payment. Nothing below depends on it, so it isn't
    // awaited.
    void money.load(openCard())
  }
  toast('החבילה הוחלה ✓')
  await loadClients()
}
