/** A workout of a log: a line with its day, which opens as its sets. */
import type { TemplateResult } from 'lit-html'
import { html } from 'lit-html'
import type { Tables } from '../../../backend/client/client.ts'
import { date } from '../../ui/dates.ts'
import { changed } from '../../ui/draw.ts'
import { fold } from '../../ui/fold.ts'
import { loggedWorkout } from './logged-workout.ts'

/** `shown`: the list's own record of which one is open. `action`: what is done with a whole workout there. */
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
      toggle() {
        shown.opened = shown.opened === id ? null : id
        changed()
      },
    },
    body: () => loggedWorkout({ exercises, notes: notes && `📝 ${notes}` }),
  })
