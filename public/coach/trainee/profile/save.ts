/** Saves the profile form: the changed columns, and a new email address, which moves all of the trainee's data. */
import { whenOnline } from '../../../device/connection.ts'
import { changePerson } from '../../../rows/latest.ts'
import { isUnanswered } from '../../../rows/once.ts'
import { checkedChanges } from '../../../shared/profile/form.ts'
import { isTaken, moveTo } from '../../../shared/profile/new-address.ts'
import type { Profile } from '../../../shared/profile/values.ts'
import { changed } from '../../../ui/draw.ts'
import { toast } from '../../../ui/toast.ts'
import { waitsForItsButton } from '../../../ui/unsaved.ts'
import { type Card, openCard } from '../../card.ts'
import { accepted, requireChange } from '../../edit-rights.ts'
import { money } from '../../money/money.ts'
import { withCardLocked } from '../../panel/card/lock.ts'
import { restIsSaved, showTrainee } from '../../select-client.ts'
import { changeTrainee, panel, traineeOf } from '../../state.ts'
import { loadDeputyState } from '../../team/deputies/deputies.ts'
import { loadClients } from '../../trainees.ts'
import { type Form, formOf, profileEditor } from './form.ts'
import { changeSessions, mayChangeType, withLeftStudio, withStudio } from './studio.ts'

/** The payment schedule and the package's status are calculated from these columns. */
const moneyFollows = [
  'plan_type',
  'coaching_start',
  'coaching_end',
  'subscription_price',
  'client_type',
] as const

export async function saveProfile(form: Form, element: HTMLFormElement): Promise<void> {
  if (!requireChange(form.card.email)) return
  const change = checkedChanges(form, element)
  if (!change) return

  const { email, ...columns } = withLeftStudio(change, form)
  if (!(await mayChangeType(form.card.trainee, columns))) return
  const sessionsShown = form.stored.sessions_remaining
  if (email) return saveWithAddress(form.card, email, columns, sessionsShown)
  if (await saveColumns(form.card.email, columns, sessionsShown)) {
    // Show the stored number: workouts that were used or bought in the meantime are counted in it.
    if ('sessions_remaining' in columns)
      form.type({ sessions_remaining: form.card.trainee.sessions_remaining })
    if (moneyFollows.some((column) => column in columns)) void money.load(form.card)
    toast('פרטים נשמרו ✓')
  }
  changed()
}

/**
 * Saves the columns and reloads the list, which then shows what is stored, even after a failure. Without a connection
 * the list reloads later, so that the coach doesn't wait for a second timeout. `sessionsShown`: the number of workouts on
 * the punch card when the form was shown.
 */
async function saveColumns(
  email: string,
  { sessions_remaining, ...columns }: Partial<Profile>,
  sessionsShown: number | null,
): Promise<boolean> {
  const answer = Object.keys(columns).length
    ? await changePerson('clients', email, withStudio(columns), traineeOf(email))
    : null
  if (answer?.data?.[0]) changeTrainee(email, answer.data[0])
  const isStored = !answer?.error && answer?.data.length !== 0
  const sessions =
    isStored && sessions_remaining != null
      ? await changeSessions(email, sessionsShown ?? 0, sessions_remaining)
      : null
  if (sessions && !sessions.error) changeTrainee(email, { sessions_remaining: sessions.data })
  if ([answer, sessions].some((one) => one && isUnanswered(one))) whenOnline(loadClients)
  else await loadClients()
  // Report errors last, or a message from the reloading list would replace them.
  return [answer, sessions].every((one) => !one || accepted<unknown>(one, 'שגיאה בשמירה'))
}

/** Saves the profile with a new email address. The card then reopens, so that nothing on it uses the old address. */
async function saveWithAddress(
  card: Card,
  email: string,
  columns: Partial<Profile>,
  sessionsShown: number | null,
): Promise<void> {
  // Reopening the card would discard unsaved changes in its other sections.
  if (waitsForItsButton(profileEditor)) return toast('שמור קודם את שאר השינויים בכרטיס', 'err')
  if (await isTaken(card.email, email)) return toast('כבר קיים לקוח עם המייל הזה', 'err')
  if (!(await restIsSaved())) return

  let isSaved = false
  const isMoved = await withCardLocked(async () => {
    if (!accepted(await moveTo(card.email, email), 'שגיאה בשינוי מייל')) return false
    changeTrainee(card.email, { email })
    await loadDeputyState()
    isSaved = await saveColumns(email, columns, sessionsShown)
    return true
  })
  if (isMoved && isSaved) toast('פרטים נשמרו ✓')
  if (!isMoved || !card.isOpen()) return
  showTrainee(email)
  // Values that weren't stored stay in the form.
  if (!isSaved && panel.activeEmail === email) formOf(openCard()).type(columns)
}
