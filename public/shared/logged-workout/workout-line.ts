/** Renders a workout in a list: a line with its date and name, which opens to show its sets. */
import type { TemplateResult } from 'lit-html'
import { html } from 'lit-html'
import type { Tables } from '../../../backend/client/client.ts'
import { date } from '../../ui/dates.ts'
import { update } from '../../ui/draw.ts'
import { fold } from '../../ui/fold.ts'
import { loggedWorkout } from './logged-workout.ts'

/** `shown` holds the id of the list's open workout. `action` is a button for the whole workout. */
export const workoutLine = (
  { id, log_date, day_name, exercises, notes }: Tables['workout_logs']['row'],
  shown: { opened: number | null },
  action?: unknown,
): TemplateResult =>
  fold({
    id: `workout-${id}`,
    level: 3,
    title: html`<small class="quiet">${date(log_date)}</small> <bdi>${day_name}</bdi>`,
    action,
    held: {
      isOpen: shown.opened === id,
      toggle: () => update(shown, { opened: shown.opened === id ? null : id }),
    },
    body: () => loggedWorkout({ exercises, notes: notes && `📝 ${notes}` }),
  })
