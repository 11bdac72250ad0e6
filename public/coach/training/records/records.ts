/** The coach's record boards, for their own trainees and those shown to them as a deputy. */
import { html } from 'lit-html'
import type { Answer } from '../../../../backend/client/client.ts'
import { localPart } from '../../../../domain/address.ts'
import {
  COACH_EXERCISES,
  namesBy,
  recordExerciseName,
} from '../../../../domain/training/exercise-identity.ts'
import {
  type BoardGroups,
  boardGroups,
  firstGroups,
  type HeldSet,
} from '../../../../domain/training/record-boards.ts'
import { sb } from '../../../backend.ts'
import { type Incomplete, parts } from '../../../rows/reading.ts'
import { openLeague } from '../../../shared/league/league.ts'
import { exerciseLibrary } from '../../../shared/libraries/exercises.ts'
import { type Boards, recordsSheet } from '../../../shared/records/sheet.ts'
import type { StepsBoard } from '../../../shared/records/steps.ts'
import { me, panel } from '../../state.ts'
import { loadAllTrainees } from '../../trainees.ts'

/**
 * Supplies the shared records sheet with the coach's data. For a given day, readBoards loads the
 * trainees first, then fetches record holders and steps together, and groupsOf sorts the exercises
 * into the board's groups. The trainees must come first, because both the shown names and the
 * steps query are built from panel.clients.
 */
const nameOf = namesBy(COACH_EXERCISES)

export const openRecords = recordsSheet({
  title: '🏆 שיאי הנבחרת שלי',
  read: readBoards,
  nameOf,
  group: 'חזה',
  button: () => html`<button class="button" @click=${() => openLeague()}>🏆 ליגת החודש</button>`,
})

async function readBoards(day: string): Promise<Answer<Boards> | Incomplete<Boards>> {
  const { part, gathered } = parts()
  const { error: unknown } = await loadAllTrainees()
  if (unknown) return { data: null, error: unknown }
  // A missing or blank name becomes undefined or '' here, so shown falls through to the local part
  // of the address. The coach's own address takes the same path even if it isn't among the
  // clients.
  const names = new Map(panel.clients.map(({ email, name }) => [email, name?.trim()]))
  const shown = (email: string) => names.get(email) || localPart(email)
  // A null step count is ranked as 0, but someone without a row for that day doesn't appear at
  // all.
  const steps = (rows: readonly { client_email: string; steps: number | null }[]): StepsBoard => ({
    day,
    me: () => ({ email: panel.coachEmail, name: shown(panel.coachEmail) }),
    ranks: 10,
    walkers: rows.map(({ client_email, steps }) => ({
      name: shown(client_email),
      steps: steps ?? 0,
      is_me: client_email === panel.coachEmail,
    })),
  })
  // Without trainees neither query is sent: the board shows its first groups with no holders and
  // no walkers.
  if (!names.size) return gathered({ holders: [], groups: firstGroups(COACH_EXERCISES), steps: steps([]) })

  // The coach walks along with the trainees. The Set keeps an address single if the coach is also
  // a client: clients a and b with coach b give a and b.
  const people = [...new Set([...names.keys(), panel.coachEmail])]
  const [holders, walked] = await Promise.all([
    sb.rpc('record_holders', { p_board: 'trainees' }) as PromiseLike<Answer<HeldSet[]>>,
    sb.from('steps_logs').select('client_email,steps').eq('log_date', day).in('client_email', people),
  ])
  // Failed holders fail the whole read, whereas the steps go through part, so the records can
  // still be shown without them.
  if (holders.error) return holders
  const rows = part('הצעדים', walked)
  return gathered({ holders: holders.data, groups: groupsOf(holders.data), steps: rows && steps(rows) })
}

/** Groups the board's exercises. Library exercises take part if the board knows them, even under another name. */
function groupsOf(holders: readonly HeldSet[]): BoardGroups {
  // Flattened to bare exercise names, because each library name is first turned into its record
  // name and then looked up here; a match marks it as compound.
  const known = new Set([...firstGroups(COACH_EXERCISES).values()].flat())
  const library = exerciseLibrary(me).map(({ name, muscle_group }) => ({
    name,
    muscle_group,
    compound: known.has(recordExerciseName(name, COACH_EXERCISES)),
  }))
  return boardGroups(COACH_EXERCISES, library, new Set(holders.map(({ exercise }) => exercise)))
}
