/** The coach's records board, over his own trainees and those whom seniors show him. It stays as it was read that day. */
import { html, type TemplateResult } from 'lit-html'
import { todayStr } from '../../../../domain/calendar.ts'
import { COACH_EXERCISES, normalizeRecEx } from '../../../../domain/training/exercise-identity.ts'
import {
  type BoardGroups,
  boardGroups,
  buildExBoard,
  firstGroups,
  type HeldSet,
} from '../../../../domain/training/record-boards.ts'
import { sb } from '../../../backend.ts'
import { openLeague } from '../../../shared/league/league.ts'
import { type Chosen, exerciseChoice, firstExercise, modeTabs } from '../../../shared/records/choose.ts'
import { strengthPodium } from '../../../shared/records/podium.ts'
import { type StepsBoard, stepsView } from '../../../shared/records/steps.ts'
import { changed } from '../../../ui/draw.ts'
import { loadFailed, skeleton } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { loadClients } from '../../list/trainees/trainees.ts'
import { panel } from '../../state.ts'
import { exerciseLibrary } from '../exercises/library.ts'

interface Boards {
  holders: readonly HeldSet[]
  groups: BoardGroups
  steps: StepsBoard
}

interface Records extends Chosen {
  day: string
  /** Null: not read yet. */
  boards: Boards | 'failed' | null
}

const records: Records = {
  recMode: 'strength',
  recMuscle: 'חזה',
  recExercise: 'לחיצת חזה במוט חופשי',
  day: '',
  boards: null,
}

export function openRecords(): void {
  openSheet({ title: '🏆 שיאי הנבחרת שלי', place: 'wide' }, view)
  if (records.day !== todayStr() || records.boards === 'failed') void load()
}

const view = (): TemplateResult => html`
  <div class="stack">
    <div class="record-ways">
      ${modeTabs(records.recMode, (recMode) => set({ recMode }))}
      <button class="button" @click=${() => openLeague()}>🏆 ליגת החודש</button>
    </div>
    ${body()}
  </div>`

function body(): unknown {
  const { boards, recMode, recExercise } = records
  if (boards === 'failed') return loadFailed(load, 'השיאים לא נטענו')
  if (!boards) return skeleton(5)
  if (recMode === 'steps') return stepsView(boards.steps)
  return html`
    ${exerciseChoice(boards.groups, records, (recMuscle, recExercise) => set({ recMuscle, recExercise }))}
    ${strengthPodium(buildExBoard(boards.holders, recExercise, COACH_EXERCISES), 'אין תוצאות עדיין לתרגיל זה 💪')}`
}

function set(chosen: Partial<Records>): void {
  Object.assign(records, chosen)
  changed()
}

let reading = 0

async function load(): Promise<void> {
  const turn = ++reading
  const day = todayStr()
  set({ day, boards: null })
  const boards = await read(day)
  if (turn !== reading) return
  const first = boards && firstExercise(boards.groups, records.recMuscle, boards.holders, COACH_EXERCISES)
  set({ boards: boards ?? 'failed', ...first })
}

async function read(day: string): Promise<Boards | null> {
  if (panel.clientsRead !== 'loaded') await loadClients()
  if (panel.clientsRead !== 'loaded') return null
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
  if (!names.size) return { holders: [], groups: firstGroups(COACH_EXERCISES), steps: steps([]) }

  const everybody = [...new Set([...names.keys(), panel.coachEmail])]
  const [holders, walked] = await Promise.all([
    sb.rpc('record_holders', { p_board: 'trainees' }),
    sb.from('steps_logs').select('client_email,steps').eq('log_date', day).in('client_email', everybody),
  ])
  if (holders.error || walked.error) return null
  const held = holders.data as HeldSet[]
  return { holders: held, groups: groupsOf(held), steps: steps(walked.data) }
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
