/** Saves the profile form: the changed columns, and a new email address, which moves all of the trainee's data. */
import type { Change } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { whenOnline } from '../../../device/connection.ts'
import { isUnanswered } from '../../../rows/answers.ts'
import { storeRow } from '../../../rows/latest.ts'
import { storedBefore } from '../../../rows/once.ts'
import { confirmSaved, scheduled } from '../../../shared/profile/asked-for.ts'
import { checkedChanges, rowAt } from '../../../shared/profile/check.ts'
import { repricedMonths } from '../../../shared/profile/paid-months.ts'
import { ifNotRenewed, tellUnseenMeaning } from '../../../shared/profile/period.ts'
import type { Profile } from '../../../shared/profile/values.ts'
import { changed } from '../../../ui/draw.ts'
import { toast } from '../../../ui/toast.ts'
import { waitsForItsButton } from '../../../ui/unsaved.ts'
import type { Card } from '../../card.ts'
import { loadDeputyState } from '../../deputies.ts'
import { accepted, requireChange } from '../../edit-rights.ts'
import { money, pricesFor } from '../../money.ts'
import { type Form, formOf, profileEditor } from '../../profile-form.ts'
import { restIsSaved, showTrainee, withCardLocked } from '../../select-client.ts'
import { changeTrainee } from '../../state.ts'
import { loadClients, refreshTrainee } from '../../trainees.ts'
import { mayChangeType, withLeftStudio, withStudio } from './studio.ts'

/** Reloads the money on the card if the trainee's row has changed, here or on another device. */
function followRow(card: Card, since: Profile): void {
  if (scheduled.some((column) => card.trainee[column] !== since[column])) void money.load(card)
}

export async function saveProfile(form: Form, element: HTMLFormElement): Promise<void> {
  const { card } = form
  if (!requireChange(card.email)) return
  const sessionsShown = form.stored.sessions_remaining // first: the row may load again
  const shown = card.trainee
  const typed = await checkedChanges(form, element, () => refreshTrainee(card.email))
  const { periods } = form.stored
  const repriced = typed && (await repricedMonths(form, pricesFor(card)))
  if (!repriced) return followRow(card, shown)
  const save = () =>
    saveChecked(form, typed, repriced, { ...shown, sessions_remaining: sessionsShown, periods })
  // The card reopens under a new address, without what is typed from now on.
  await (typed.email ? withCardLocked(save) : save())
}

async function saveChecked(
  form: Form,
  typed: Partial<Profile>,
  repriced: readonly Change[],
  shown: Profile,
): Promise<void> {
  const { card } = form
  const { sessions_remaining: sessionsShown, periods } = shown
  const change = withLeftStudio(typed, form)
  if (!(await mayChangeType(card.trainee, change))) return followRow(card, shown)
  const save = (row = { ...card.trainee, sessions_remaining: sessionsShown, periods }) =>
    saveChange(card, change, repriced, row)
  const confirm = await confirmSaved(form, change)
  if (change.email) return saveWithAddress(card, change.email, save, confirm)
  const isSaved = await save()
  followRow(card, shown)
  if (isSaved) await confirm()
  // Shows the stored number of workouts, also if another device has stored it. What is typed since then stays.
  const { sessions_remaining } = card.trainee
  if (
    sessions_remaining !== sessionsShown &&
    (form.typed.sessions_remaining ?? 0) === change.sessions_remaining
  )
    form.type({ sessions_remaining })
  changed()
}

/**
 * Saves everything in one transaction and reloads the list, which then shows what is stored, even after a failure.
 * Without a connection the list reloads later, so that the coach doesn't wait for a second timeout. `row`: the row as
 * the form showed it.
 */
async function saveChange(
  card: Card,
  change: Partial<Profile>,
  repriced: readonly Change[],
  row: Profile,
): Promise<boolean> {
  const { email } = card
  const { email: address, sessions_remaining: sessions, ...columns } = change
  const also = [
    ...repriced,
    sessions != null &&
      sb.rpc('correct_sessions', {
        p_client: row.email,
        p_shown: row.sessions_remaining,
        p_holds: sessions,
      }),
    address && sb.rpc('rename_client_email', { p_old: email, p_new: address }),
  ].filter((one) => !!one)
  const answer = await storeRow(
    'clients',
    { email: row.email, ...ifNotRenewed(change, row) },
    withStudio(columns),
    {
      follows: row,
      also,
      id: `profile ${email}`,
    },
  )
  if (storedBefore(answer)) {
    // The correction now follows the number that the last press has stored.
    if (!address) await refreshTrainee(email)
    return saveChange(card, change, repriced, address ? row : card.trainee)
  }
  const stored = answer.data?.[0]
  if (stored) changeTrainee(email, { ...stored, ...change })
  if (isUnanswered(answer)) formOf(card).isUnknown(change)
  if (!isUnanswered(answer)) await loadClients()
  else if (!address) whenOnline(loadClients) // the next press still needs the row under the old address
  if (!answer.error && !stored && tellUnseenMeaning(formOf(card), row.periods)) return false
  // Report errors last, or a message from the reloading list would replace them.
  return accepted(answer, address ? 'שגיאה בשינוי מייל' : 'שגיאה בשמירה')
}

/** Saves the profile with a new email address. The card then reopens, so that nothing on it uses the old address. */
async function saveWithAddress(
  card: Card,
  email: string,
  save: (moved?: Profile) => Promise<boolean>,
  confirm: () => Promise<unknown>,
): Promise<void> {
  // Reopening the card would discard unsaved changes in its other sections.
  if (waitsForItsButton(profileEditor)) return toast('שמור קודם את שאר השינויים בכרטיס', 'err')
  const moved = await rowAt(email, card.email)
  if (moved === 'taken') return toast('כבר קיים לקוח עם המייל הזה', 'err')
  if (!(await restIsSaved())) return
  if (!(await save(moved))) return
  await loadDeputyState()
  await confirm()
  if (card.isOpen()) showTrainee(email)
}
