/** The records of the whole platform, and who walked most today. */
import type { Answer } from '../../../backend/client/client.ts'
import { localPart } from '../../../domain/address.ts'
import { knownExerciseNames } from '../../../domain/training/exercise-identity.ts'
import { type HeldSet, libraryBoard, platformExerciseName } from '../../../domain/training/record-boards.ts'
import { sb } from '../../backend.ts'
import { together } from '../../rows/reading.ts'
import { settings } from '../../settings.ts'
import { type Boards, recordsSheet } from '../../shared/records/sheet.ts'

/**
 * Builds one answer for the records sheet from exercise records, the exercise library and one
 * day's steps. `readBoards` sends four queries through `together`, then asks for names in a second
 * round, because it must first know who walked. An error in either round is returned in place of
 * the boards. `RANKS` is declared below this call, so `readBoards` can't run until the module has
 * loaded.
 */
export const openRecords = recordsSheet({
  title: '🏆 שיאי נבחרת',
  read: readBoards,
  nameOf: platformExerciseName,
  group: '',
})

const RANKS = 10

async function readBoards(day: string): Promise<Answer<Boards>> {
  const me = settings.adminEmail
  // Builds a new query per call, because the top list and the owner's own row add different
  // conditions.
  const walked = () => sb.from('steps_logs').select('client_email,steps').eq('log_date', day)
  const { data, error } = await together({
    holders: sb.rpc('record_holders', { p_board: 'all', p_names: knownExerciseNames() }),
    library: sb.from('exercises').select('name,muscle_group,compound').order('name'),
    first: walked().order('steps', 'desc').limit(RANKS),
    own: walked().eq('client_email', me),
  })
  if (error) return { data: null, error }
  // Takes the owner out of the top rows and adds their own row last, so they appear once whatever
  // their rank. If the owner is third of ten, nine others and the owner remain; if they are 40th,
  // it is ten others and the owner.
  const walkers = [...data.first.filter(({ client_email }) => client_email !== me), ...data.own]
  const people = await sb
    .from('clients')
    .select('email,name')
    .in('email', [me, ...walkers.map(({ client_email }) => client_email)])
  if (people.error) return people
  const names = new Map(people.data.map(({ email, name }) => [email, name?.trim()]))
  // `||` also replaces a name that is empty after trimming, not just a missing one.
  const shown = (email: string) => names.get(email) || localPart(email)
  // The whole platform's board doesn't name coaches.
  const holders = (data.holders as HeldSet[]).map((held) => ({ ...held, coach: null }))
  return {
    data: {
      holders,
      groups: libraryBoard(
        data.library.map(({ compound, ...exercise }) => ({ ...exercise, compound: !!compound })),
        holders.map(({ exercise }) => exercise),
      ),
      steps: {
        day,
        me: () => ({ email: me, name: shown(me) }),
        ranks: RANKS,
        walkers: walkers.map(({ client_email, steps }) => ({
          name: shown(client_email),
          steps: steps ?? 0,
          is_me: client_email === me,
        })),
      },
    },
    error: null,
  }
}
