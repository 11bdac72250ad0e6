/**
 * The records tab: the strongest trainees in the team and on the whole platform, the trainee's own rank, and today's
 * steps. The data is kept until the trainee logs another workout, or until the next day. After a failure, it loads
 * again each time the tab opens.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Answer } from '../../../../backend/client/client.ts'
import {
  knownExerciseNames,
  namesBy,
  TRAINEE_EXERCISES,
} from '../../../../domain/training/exercise-identity.ts'
import {
  type BestSet,
  type BoardGroups,
  bestIn,
  boardGroups,
  exerciseBoard,
  type HeldSet,
  namesOf,
} from '../../../../domain/training/record-boards.ts'
import { sb } from '../../../backend.ts'
import { type Incomplete, mapAnswer, parts, reading } from '../../../rows/reading.ts'
import { type Chosen, exerciseChoice, firstExercise, modeTabs } from '../../../shared/records/choose.ts'
import { setText, strengthPodium } from '../../../shared/records/podium.ts'
import { type StepsBoard, stepsView, type Walker } from '../../../shared/records/steps.ts'
import { changed, update } from '../../../ui/draw.ts'
import { skeleton } from '../../../ui/loading.ts'
import { recordOf } from '../../../ui/sections.ts'
import { tabs } from '../../../ui/tabs.ts'
import { isCoached } from '../../coach.ts'
import { where } from '../../go.ts'
import type { AppSection } from '../../parts.ts'
import { app, ownName, type Today } from '../../state.ts'

const nameOf = namesBy(TRAINEE_EXERCISES)

/** Also the names of the boards in the database. */
type Scope = 'team' | 'all'

interface Boards {
  team: readonly HeldSet[]
  own: readonly BestSet[]
  groups: BoardGroups
}

const records: Chosen & { scope: Scope } = {
  mode: 'strength',
  scope: 'team',
  muscle: 'חזה',
  exercise: 'לחיצת חזה בשכיבה עם מוט',
}

/** Identifies data that loads together. A new one starts on the next day, and after a logged workout. */
interface Opening {
  readonly day: string
}
let opening: Opening = { day: '' }

const boards = reading(async (_: Opening) => {
  const answer = await readBoards()
  if (answer.data) {
    const { groups, own, team } = answer.data
    Object.assign(records, firstExercise(groups, records.muscle, [...own, ...team], nameOf))
  }
  return answer
})

const steps = reading(async ({ day }: Opening) =>
  mapAnswer(
    (await sb.rpc('team_steps', { p_day: day })) as Answer<Walker[]>,
    (walkers): StepsBoard => ({ day, me, ranks: 3, walkers }),
  ),
)

const holdersOf = (p_board: Scope) =>
  sb.rpc('record_holders', {
    p_board,
    ...(p_board === 'all' && { p_names: knownExerciseNames() }),
  }) as PromiseLike<Answer<HeldSet[]>>

/** Loaded when the trainee first opens the records of the whole platform. */
const everybody = reading((_: Opening) => holdersOf('all'))

/** Asks for the trainee's rank in an exercise, when it is first shown. The podium lists only the first three. */
interface Question {
  p_exercises: string[]
  p_board: Scope
}
const questionsOf = recordOf((_: Opening) => new Map<string, Question>())
const rank = reading((question: Question) => sb.rpc('record_rank', question))

export const recordsSection: AppSection = { id: 'rec-body', view, load: openRecords }

/** Trainees without a coach have no team. */
const shownScope = (): Scope => (isCoached() ? records.scope : 'all')

const WHERE: Record<Scope, string> = { team: 'בנבחרת שלנו', all: 'בשיאים הכלליים' }

function view(today: Today): TemplateResult {
  return html`<div id="rec-body" class="stack">${modeTabs(records.mode, (mode) => set({ mode }))}${body(today)}</div>`
}

function body({ date }: Today): unknown {
  if (opening.day !== date) return skeleton(5)
  return records.mode === 'steps'
    ? steps.view(opening, 'הצעדים לא נטענו', stepsView, 5)
    : boards.view(opening, 'השיאים לא נטענו', strength, 5)
}

function strength(known: Boards): TemplateResult {
  const scope = shownScope()
  if (scope === 'all') everybody.begin(opening)
  return html`
    ${
      isCoached()
        ? tabs<Scope>({
            label: 'בין מי',
            chosen: scope,
            choices: [
              ['team', '🏋️ הנבחרת שלנו'],
              ['all', '🌍 שיאים כלליים'],
            ],
            choose: (scope) => set({ scope }),
          })
        : nothing
    }
    ${exerciseChoice(known.groups, records, (muscle, exercise) => set({ muscle, exercise }))}
    ${
      scope === 'team'
        ? podium(known.team, known.own)
        : everybody.view(opening, 'השיאים לא נטענו', (holders) => podium(holders, known.own))
    }`
}

function podium(holders: readonly HeldSet[], own: readonly BestSet[]): TemplateResult {
  const { exercise } = records
  return html`
    ${strengthPodium(
      exerciseBoard(holders, exercise, nameOf),
      `אין תוצאות עדיין ${WHERE[shownScope()]} לתרגיל זה 💪`,
    )}
    ${myRecord(holders, own)}`
}

function myRecord(holders: readonly HeldSet[], own: readonly BestSet[]): TemplateResult | typeof nothing {
  const { exercise } = records
  const mine = bestIn(own, exercise, nameOf)
  if (!mine) return nothing
  const ownRank = rankIn(exercise, namesOf([...own, ...holders], exercise, nameOf)) ?? '—'
  return html`
    <p class="own-record">
      👤 השיא שלי: <b>${setText(mine)}</b> — 1RM: <b>${mine.orm} ק"ג</b> · מקום <b><bdi>#${ownRank}</bdi></b> ${WHERE[shownScope()]}
    </p>`
}

/** `p_exercises`: the exercise under all its names. */
function rankIn(exercise: string, p_exercises: string[]): number | null | undefined {
  const p_board = shownScope()
  const questions = questionsOf(opening)
  const key = `${p_board} ${exercise}`
  const question = questions.get(key) ?? { p_exercises, p_board }
  questions.set(key, question)
  rank.begin(question)
  return rank.of(question)
}

const set = (chosen: Partial<typeof records>): void => update(records, chosen)

export async function openRecords({ date }: Today): Promise<void> {
  if (opening.day === date && !boards.lastFailure(opening) && !steps.failure(opening)) return
  if (opening.day !== date) opening = { day: date }
  changed()
  await Promise.all([boards.load(opening), steps.load(opening)])
}

/** Call when the trainee has logged a workout: it may have beaten the loaded records. */
export function forgetRecords(): void {
  const { day } = opening
  opening = { day: '' }
  if (day && where.screen === 'detail' && where.tab === 'records') void openRecords({ date: day })
}

async function readBoards(): Promise<Answer<Boards> | Incomplete<Boards>> {
  const { part, gathered } = parts()
  const [team, best, library] = await Promise.all([
    holdersOf('team'),
    sb.from('best_sets').select('exercise_name,weight,reps,orm,log_date'),
    sb.from('exercises').select('name,muscle_group,compound').order('muscle_group').order('name'),
  ])
  if (team.error) return team
  const own = part('השיאים שלך', best) ?? []
  const exercises = part('רשימת התרגילים', library) ?? []
  return gathered({
    team: team.data,
    own: own.map(({ exercise_name, ...set }) => ({ exercise: exercise_name, ...set })),
    groups: boardGroups(
      TRAINEE_EXERCISES,
      exercises.map(({ compound, ...exercise }) => ({ ...exercise, compound: !!compound })),
      new Set(team.data.map(({ exercise }) => exercise)),
    ),
  })
}

const me = () => ({ email: app.currentEmail, name: ownName() })
