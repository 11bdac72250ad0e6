/** The trainee's latest workouts, set by set. */
import { html } from 'lit-html'
import { sb } from '../../backend.ts'
import { reading } from '../../rows/reading.ts'
import { workoutLine } from '../../shared/logged-workout/workout-line.ts'
import { date } from '../../ui/dates.ts'
import { fold } from '../../ui/fold.ts'
import { recordOf, type Section } from '../../ui/sections.ts'
import type { Card } from './opening.ts'

const NEWEST = 30

/**
 * The creation time orders workouts of the same day. The summary below relies on the newest coming
 * first: it takes its date from the first row, and from an empty list it gets no date.
 */
export const workouts = reading(({ email }: Card) =>
  sb
    .from('workout_logs')
    .select()
    .eq('client_email', email)
    .order('log_date', 'desc')
    .order('created_at', 'desc')
    .limit(NEWEST),
)

/**
 * Kept for the card and handed to each of its lines, so that they share one record of which
 * workout is opened.
 */
const shownOn = recordOf((_card: Card) => ({ opened: null as number | null }))

export const logSection: Section<Card> = {
  id: 'workouts',
  view(card) {
    return fold({
      id: 'workouts',
      icon: '📊',
      title: 'יומן אימונים',
      summary: workouts.gist(card, ([newest]) => newest && date(newest.log_date)),
      // A trainee without workouts gets a text of their own, apart from the one for a failed load.
      body: () =>
        workouts.view(
          card,
          'האימונים לא נטענו',
          (logs) =>
            logs.length
              ? logs.map((log) => workoutLine(log, shownOn(card)))
              : html`<p class="quiet">הלקוח עדיין לא תיעד אימונים</p>`,
          4,
        ),
    })
  },
  load: workouts.load,
  follows: true,
}
