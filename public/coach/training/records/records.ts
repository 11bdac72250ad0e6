/** The coach's records board, over his own trainees and those whom seniors show him. It stays as it was read that day. */
import { html, type TemplateResult } from 'lit-html'
import type { Answer } from '../../../../backend/client/client.ts'
import { todayStr } from '../../../../domain/calendar.ts'
import { COACH_EXERCISES, namesBy, normalizeRecEx } from '../../../../domain/training/exercise-identity.ts'
import {
  type BoardGroups,
  boardGroups,
  buildExBoard,
  firstGroups,
  type HeldSet,
} from '../../../../domain/training/record-boards.ts'
import { sb } from '../../../backend.ts'
import { reading, together } from '../../../session/reading.ts'
import { openLeague } from '../../../shared/league/league.ts'
import { type Chosen, exerciseChoice, firstExercise, modeTabs } from '../../../shared/records/choose.ts'
import { strengthPodium } from '../../../shared/records/podium.ts'
import { type StepsBoard, stepsView } from '../../../shared/records/steps.ts'
import { changed } from '../../../ui/draw.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { loadClients } from '../../list/trainees/trainees.ts'
import { panel } from '../../state.ts'
import { exerciseLibrary } from '../exercises/library.ts'

const nameOf = namesBy(COACH_EXERCISES)

interface Boards {
  holders: readonly HeldSet[]
  groups: BoardGroups
  steps: StepsBoard
  /** Shown until he chooses another. */
  first: Exercise
}

type Exercise = Pick<Chosen, 'recMuscle' | 'recExercise'>

const records = { recMode: 'strength' as Chosen['recMode'], chosen: null as Exercise | null }

/** The day whose boards are shown. */
let today = { day: '' }
const boards = reading(readBoards)

export function openRecords(): void {
  if (today.day !== todayStr()) today = { day: todayStr() }
  openSheet({ title: '🏆 שיאי הנבחרת שלי', place: 'wide' }, view)
  if (!boards.of(today)) void boards.load(today)
}

const view = (): TemplateResult => html`
  <div class="stack">
    <div class="record-ways">
      ${modeTabs(records.recMode, (recMode) => set({ recMode }))}
      <button class="button" @click=${() => openLeague()}>🏆 ליגת החודש</button>
    </div>
    ${boards.view(today, 'השיאים לא נטענו', board, 5)}
  </div>`

function board({ steps, groups, holders, first }: Boards): TemplateResult {
  const { recMode, chosen } = records
  if (recMode === 'steps') return stepsView(steps)
  const shown = chosen ?? first
  return html`
    ${exerciseChoice(groups, { recMode, ...shown }, (recMuscle, recExercise) => set({ chosen: { recMuscle, recExercise } }))}
    ${strengthPodium(buildExBoard(holders, shown.recExercise, nameOf), 'אין תוצאות עדיין לתרגיל זה 💪')}`
}

function set(change: Partial<typeof records>): void {
  Object.assign(records, change)
  changed()
}

async function readBoards({ day }: typeof today): Promise<Answer<Boards>> {
  if (panel.clientsRead !== 'loaded') await loadClients()
  if (panel.clientsRead !== 'loaded') return { data: null, error: panel.clientsLoadError! }
  const names = new Map(panel.clients.map(({ email, name }) => [email, name?.trim()]))
  const shown = (email: string) => names.get(email) || email.split('@')[0]!
  const steps = (rows: readonly { client_email: string; steps: number | null }[]): StepsBoard => ({
    day,
    me: () => ({ email: panel.coachEmail, name: shown(panel.coachEmail) }),
    places: 10,
    walkers: rows.map(({ client_email, steps }) => ({
      name: shown(client_email),
      steps: steps ?? 0,
      is_me: client_email === panel.coachEmail,
    })),
  })
  const found = (held: readonly HeldSet[], groups: BoardGroups, walked: Parameters<typeof steps>[0]) => ({
    data: {
      holders: held,
      groups,
      steps: steps(walked),
      first: firstExercise(groups, 'חזה', held, nameOf),
    },
    error: null,
  })
  if (!names.size) return found([], firstGroups(COACH_EXERCISES), [])

  const everybody = [...new Set([...names.keys(), panel.coachEmail])]
  const { data, error } = await together({
    holders: sb.rpc('record_holders', { p_board: 'trainees' }),
    walked: sb
      .from('steps_logs')
      .select('client_email,steps')
      .eq('log_date', day)
      .in('client_email', everybody),
  })
  if (error) return { data: null, error }
  const held = data.holders as HeldSet[]
  return found(held, groupsOf(held), data.walked)
}

/** Of the library's exercises those take part that the board knows, whatever their name there. */
function groupsOf(holders: readonly HeldSet[]): BoardGroups {
  const known = new Set([...firstGroups(COACH_EXERCISES).values()].flat())
  const library = exerciseLibrary().map(({ name, muscle_group }) => ({
    name,
    muscle_group,
    compound: known.has(normalizeRecEx(name, COACH_EXERCISES)),
  }))
  return boardGroups(COACH_EXERCISES, library, new Set(holders.map(({ exercise }) => exercise)))
}
