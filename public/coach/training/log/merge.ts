/** Merges workouts: a trainee who pressed "finish" too early has logged one workout in several parts. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { counted } from '../../../../domain/numbers.ts'
import { readExercises } from '../../../../domain/training/logged-set.ts'
import { sb } from '../../../backend.ts'
import { within } from '../../../device/connection.ts'
import { isUnanswered } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { update } from '../../../ui/draw.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { knownLogs, logOf, type WorkoutLog, workouts } from './log.ts'

/**
 * The id is taken out first and then added if ticked, so ticking twice cannot list it twice: with
 * 3 and 5 picked, ticking 5 again still gives 3 and 5, and unticking it leaves 3. A new array is
 * made because `picked` is read-only.
 */
export function toggleMergePick(card: Card, id: number, isTicked: boolean): void {
  const log = logOf(card)
  const others = log.picked.filter((other) => other !== id)
  update(log, { picked: isTicked ? [...others, id] : others })
}

/** The selected workouts that the trainee still has, newest first. */
const pickedLogs = (card: Card): WorkoutLog[] =>
  knownLogs(card).filter(({ id }) => logOf(card).picked.includes(id))

/** Shown below the list, so that no row moves when it appears. */
export function renderMergeBar(card: Card): TemplateResult | typeof nothing {
  // Counts workouts that are still loaded, not the picked ids. If two were picked and one has
  // since been deleted, the count is 1 and the bar disappears.
  const { length } = pickedLogs(card)
  if (length < 2) return nothing
  return html`
    <div class="foot merge-logs">
      <p class="grow"><b>${length} אימונים מסומנים</b><small class="quiet">אותו אימון שנשלח בחלקים?</small></p>
      <button class="button main" @click=${press(() => mergePickedLogs(card))}>🔗 מזג לאימון אחד</button>
    </div>`
}

/** The database's answer to `merge_workout_logs`. */
interface Merged {
  merged?: number
  deleted?: number
  same_day?: number
}

async function mergePickedLogs(card: Card): Promise<void> {
  // The loaded list runs newest first; the copy is turned round so that both the question and the
  // ids sent to the database run oldest first.
  const parts = pickedLogs(card).toReversed()
  if (parts.length < 2) return toast('סמן לפחות שני אימונים', 'err')
  if (!(await ask(mergeQuestion(parts), { yes: 'מזג', danger: true }))) return
  const work = { p_ids: parts.map(({ id }) => id) }
  const answer = await once(sb.rpc('merge_workout_logs', work))
  // Read again even after an error, since an answer of either kind may mean that the stored
  // workouts differ from the list. Without an answer the reading is skipped. `within` limits the
  // wait, so a slow reading does not hold back the message.
  if (!isUnanswered(answer)) await within(5, workouts.load(card))
  if (answer.error) return toast(`המיזוג נכשל: ${answer.error.message}`, 'err')
  // Reached only without an error; after a failed merge the selection stays, ready for another
  // attempt.
  logOf(card).picked = []
  tellMerged((answer.data ?? {}) as Merged)
}

/**
 * Merging n workouts into one should delete n - 1: for 3 merged, 2 deleted is complete, while 1
 * gives the warning. That test comes first, so an incomplete deletion is reported even if more
 * workouts of the same day remain. An answer without counts falls through to the plain message.
 */
function tellMerged({ merged = 0, deleted = 0, same_day = 0 }: Merged): void {
  if (merged && deleted < merged - 1)
    toast(`מוזגו ${merged} אך נמחקו רק ${deleted} — בדוק הרשאות`, 'err', { seconds: 8 })
  else if (same_day)
    toast(
      `מוזגו ${merged} אימונים · נשאר עוד ${same_day === 1 ? 'אחד' : same_day} באותו תאריך — סמן גם אותו ומזג שוב`,
      'info',
      { seconds: 8 },
    )
  else toast(merged ? `${merged} אימונים מוזגו לאחד` : 'האימונים מוזגו')
}

/** `parts`: oldest first. */
function mergeQuestion(parts: readonly WorkoutLog[]): string {
  // A Set of the dates has size 1 only if all parts share one. Otherwise the question gains a
  // blank line and a warning that the earliest date is the one that stays.
  const areOfOneDay = new Set(parts.map(({ log_date }) => log_date)).size === 1
  return [
    `מיזוג ${parts.length} אימונים לרשומה אחת:`,
    '',
    ...parts.map(partLine),
    '',
    'התרגילים יאוחדו, סטים של אותו תרגיל יצטרפו, והמשך יסוכם.',
    'הרשומות הנוספות יימחקו — אי אפשר לבטל.',
    ...(areOfOneDay ? [] : ['', '⚠️ שים לב: האימונים מתאריכים שונים. התאריך שיישאר הוא המוקדם.']),
  ].join('\n')
}

function partLine({ log_date, day_name, exercises, minutes }: WorkoutLog): string {
  const words = [
    date(log_date),
    day_name || '—',
    counted(readExercises(exercises).length, 'תרגיל אחד', 'תרגילים'),
  ]
  // Only a null duration is left out; one of 0 minutes is still listed.
  return `· ${[...words, ...(minutes === null ? [] : [counted(minutes, 'דקה אחת', 'דקות')])].join(' · ')}`
}
