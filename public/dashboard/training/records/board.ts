/**
 * The records tab: who is strongest in his team and among everybody, where he stands himself, and the day's steps.
 * What was read stays until he has logged another workout, or until the next day; a failed read is tried again each
 * time that he comes.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { TRAINEE_EXERCISES } from '../../../../domain/training/exercise-identity.ts'
import {
  type BestSet,
  type BoardGroups,
  bestIn,
  boardGroups,
  buildExBoard,
  type HeldSet,
  namesOf,
} from '../../../../domain/training/record-boards.ts'
import { sb } from '../../../backend.ts'
import { type Chosen, exerciseChoice, firstExercise, modeTabs } from '../../../shared/records/choose.ts'
import { setText, strengthPodium } from '../../../shared/records/podium.ts'
import { type StepsBoard, stepsView, type Walker } from '../../../shared/records/steps.ts'
import { changed } from '../../../ui/draw.ts'
import { loadFailed, skeleton } from '../../../ui/loading.ts'
import { tabs } from '../../../ui/tabs.ts'
import { where } from '../../go.ts'
import type { Place } from '../../place.ts'
import { app, type Today } from '../../state.ts'

type Scope = 'mine' | 'all'

interface Boards {
  /** Everybody's are read when he turns to them. */
  holders: Record<Scope, readonly HeldSet[] | 'failed' | null>
  own: readonly BestSet[]
  groups: BoardGroups
  steps: StepsBoard
  /** His place in an exercise, as far as it was asked for. */
  ranks: Map<string, number>
}

interface Records extends Chosen {
  recScope: Scope
  /** On which `boards` were read, or are being read. */
  day: string
  /** Null: not read yet. */
  boards: Boards | 'failed' | null
}

const records: Records = {
  recMode: 'strength',
  recScope: 'mine',
  recMuscle: 'חזה',
  recExercise: 'לחיצת חזה בשכיבה עם מוט',
  day: '',
  boards: null,
}

export const recordsSection: Place = { id: 'rec-body', view, load: openRecords }

const LABELS: Record<Scope, string> = { mine: 'הנבחרת שלנו', all: 'שיאים כלליים' }

function view(today: Today): TemplateResult {
  return html`<div id="rec-body" class="stack">${modeTabs(records.recMode, (recMode) => set({ recMode }))}${body(today)}</div>`
}

function body(today: Today): unknown {
  const { boards, day } = records
  if (boards === 'failed') return loadFailed(() => openRecords(today), 'השיאים לא נטענו')
  if (!boards || day !== today.date) return skeleton(5)
  return records.recMode === 'steps' ? stepsView(boards.steps) : strength(boards)
}

function strength(boards: Boards): TemplateResult {
  const { recScope } = records
  return html`
    ${tabs<Scope>({
      label: 'בין מי',
      chosen: recScope,
      choices: [
        ['mine', '🏋️ הנבחרת שלנו'],
        ['all', '🌍 שיאים כלליים'],
      ],
      choose: setRecScope,
    })}
    ${exerciseChoice(boards.groups, records, (recMuscle, recExercise) => set({ recMuscle, recExercise }))}
    ${podium(boards)}`
}

function podium(boards: Boards): unknown {
  const { recScope, recExercise } = records
  const holders = boards.holders[recScope]
  if (holders === 'failed') return loadFailed(() => readEverybody(boards), 'השיאים לא נטענו')
  if (!holders) return skeleton()
  return html`
    ${strengthPodium(
      buildExBoard(holders, recExercise, TRAINEE_EXERCISES),
      `אין תוצאות עדיין ב${LABELS[recScope]} לתרגיל זה 💪`,
    )}
    ${myRecord(boards)}`
}

function myRecord(boards: Boards): TemplateResult | typeof nothing {
  const { recScope, recExercise } = records
  const mine = bestIn(boards.own, recExercise, TRAINEE_EXERCISES)
  if (!mine) return nothing
  const rank = boards.ranks.get(rankKey()) ?? '—'
  return html`
    <p class="own-record">
      👤 השיא שלי: <b>${setText(mine)}</b> — 1RM: <b>${mine.orm} ק"ג</b> · מקום <b><bdi>#${rank}</bdi></b> ב${LABELS[recScope]}
    </p>`
}

function set(chosen: Partial<Records>): void {
  Object.assign(records, chosen)
  changed()
  void askRank()
}

function setRecScope(recScope: Scope): void {
  const { boards } = records
  set({ recScope })
  if (recScope === 'all' && boards && boards !== 'failed') void readEverybody(boards)
}

async function readEverybody(boards: Boards): Promise<void> {
  if (Array.isArray(boards.holders.all)) return
  boards.holders.all = null
  changed()
  const { data } = await sb.rpc('record_holders', { p_board: 'all' })
  boards.holders.all = (data as HeldSet[] | null) ?? 'failed'
  changed()
  void askRank()
}

let reading = 0

export async function openRecords({ date }: Today): Promise<void> {
  if (records.day === date && records.boards !== 'failed') return
  const turn = ++reading
  Object.assign(records, { day: date, boards: null })
  changed()
  const boards = await readBoards(date)
  if (turn !== reading) return
  records.boards = boards ?? 'failed'
  if (boards) {
    const results = [...boards.own, ...(Array.isArray(boards.holders.mine) ? boards.holders.mine : [])]
    Object.assign(records, firstExercise(boards.groups, records.recMuscle, results, TRAINEE_EXERCISES))
  }
  changed()
  if (boards && records.recScope === 'all') void readEverybody(boards)
  else void askRank()
}

/** He has logged a workout: what stood here may be beaten. */
export function forgetRecords(): void {
  const { day } = records
  reading++
  Object.assign(records, { day: '', boards: null })
  if (day && where.screen === 'detail' && where.tab === 'records') void openRecords({ date: day })
}

async function readBoards(day: string): Promise<Boards | null> {
  const [team, own, steps, library] = await Promise.all([
    sb.rpc('record_holders', { p_board: 'team' }),
    sb.from('best_sets').select('exercise_name,weight,reps,orm,log_date'),
    sb.rpc('team_steps', { p_day: day }),
    sb.from('exercises').select('name,muscle_group,compound').order('muscle_group').order('name'),
  ])
  if (team.error || own.error || steps.error || library.error) return null
  return {
    holders: { mine: team.data as HeldSet[], all: null },
    own: own.data.map(({ exercise_name, ...set }) => ({ exercise: exercise_name, ...set })),
    groups: boardGroups(
      TRAINEE_EXERCISES,
      library.data.map(({ compound, ...exercise }) => ({ ...exercise, compound: !!compound })),
      new Set((team.data as HeldSet[]).map(({ exercise }) => exercise)),
    ),
    steps: { day, me, places: 3, walkers: steps.data as Walker[] },
    ranks: new Map(),
  }
}

const me = () => ({
  email: app.currentEmail,
  name: app.clientData?.name?.trim() || app.currentEmail.split('@')[0]!,
})

const rankKey = (): string => `${records.recScope} ${records.recExercise}`

/** The podium tells only the first three. What can't be read is asked for again with the next choice. */
async function askRank(): Promise<void> {
  const { boards, recMode, recScope, recExercise } = records
  const key = rankKey()
  if (!boards || boards === 'failed' || recMode !== 'strength' || boards.ranks.has(key)) return
  const holders = boards.holders[recScope]
  if (!Array.isArray(holders)) return
  const names = namesOf([...boards.own, ...holders], recExercise, TRAINEE_EXERCISES)
  if (!bestIn(boards.own, recExercise, TRAINEE_EXERCISES)) return
  const p_board = recScope === 'mine' ? 'team' : 'all'
  const { data } = await sb.rpc('record_rank', { p_exercises: names, p_board })
  if (data) boards.ranks.set(key, data)
  changed()
}
