/** Renders a trainee's row in a class: name, workout and attendance. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { hasBegun, workoutIsOpen } from '../../../../domain/studio/attendance.ts'
import { press } from '../../../ui/button.ts'
import { textInput } from '../../../ui/field.ts'
import { checkIcon, noIcon } from '../../../ui/icons.ts'
import type { Booking, StudioClass } from '../classes.ts'
import { studioPersonName } from '../people.ts'
import { openStudioContact } from './contact.ts'
import { hasJustMoved, markAttendance, type Opened, proposals, readClass, saveWorkout } from './opened.ts'
import { personButton } from './person.ts'

/**
 * Draws one booking as a list item, entirely from the shared `Opened` state and the booking it is
 * given. A mark still being stored takes precedence over the stored one, and a failed mark
 * replaces the workout with an error until marking starts again. Otherwise `workoutIsOpen` chooses
 * between an editable field and plain text, and the attendance buttons appear once the class has
 * begun. Presses go to `markAttendance` and `saveWorkout`, which update that state for the next
 * render.
 */
export function attendeeRow(
  of: Opened,
  one: StudioClass,
  booking: Booking,
  leave: () => Promise<unknown>,
): TemplateResult {
  const { id, client_email: email } = booking
  // Uses `has` because a pending mark can itself be null, when a mark is being removed. With a
  // stored false and a pending null, the row shows null at once, where `??` would fall back to
  // false.
  const attended = of.marks.has(id) ? of.marks.get(id)! : booking.attended
  const contact = () =>
    openStudioContact({
      email,
      slotStart: one.slot_start,
      attended,
      mark: (next) => markAttendance(of, booking, next),
      leave,
      // Removing the trainee from the studio also frees their places, so the class is read again
      // to drop the row.
      left: () => readClass(of),
    })
  return html`
    <li>
      ${personButton({ email, absent: attended === false, open: contact })}
      ${
        of.failed.has(id)
          ? html`<small class="tone bad" role="alert">לא נשמר — נסה שוב</small>`
          : workoutIsOpen(one.slot_start)
            ? workoutField(of, booking)
            : workoutText(of, booking)
      }
      ${hasBegun(one.slot_start) ? marks(of, booking, attended) : nothing}
    </li>`
}

const workoutText = (of: Opened, { id, workout }: Booking) => html`
  <small class=${workout ? 'tone good' : 'quiet'}>🏋️ ${workout || proposals.of(of)?.get(id) || '—'}</small>`

/** Renders the field for the trainee's workout. The proposed workout is only its placeholder, and is never stored. */
function workoutField(of: Opened, booking: Booking): TemplateResult {
  const { id, workout } = booking
  const proposed = proposals.of(of)?.get(id)
  return html`
    <form
      class=${`workout ${proposed && !workout ? 'proposed' : ''}`}
      title=${proposed ? 'מחושב מהפיצול של המתאמן — הקלדה כאן גוברת' : 'סוג אימון'}
      @submit=${press(() => saveWorkout(of, booking))}
    >
      ${textInput({
        label: `סוג אימון: ${studioPersonName(booking.client_email)}`,
        value: of.workouts.get(id) ?? workout ?? '',
        placeholder: proposed || 'סוג אימון...',
        maxLength: 120,
        input: (text) => void of.workouts.set(id, text),
      })}
      <button class="button icon" aria-label="שמור סוג אימון">${checkIcon}</button>
    </form>`
}

/**
 * A null `attended` leaves both buttons unpressed. For 350 ms after a reload has moved rows,
 * `hasJustMoved` returns true and the press ends there, so it can't mark a trainee who slid under
 * the pointer.
 */
const marks = (of: Opened, booking: Booking, attended: boolean | null) => html`
  <span class="marks">
    <button
      type="button" class="good" title="הגיע" aria-label="הגיע" aria-pressed=${attended === true}
      @click=${press(() => hasJustMoved(of) || markAttendance(of, booking, true))}
    >${checkIcon}</button>
    <button
      type="button" class="bad" title="לא הגיע (No-Show)" aria-label="לא הגיע" aria-pressed=${attended === false}
      @click=${press(() => hasJustMoved(of) || markAttendance(of, booking, false))}
    >${noIcon}</button>
  </span>`
