/** The records of everybody on the platform, and who walks most today. */
import { html, type TemplateResult } from 'lit-html'
import type { Answer } from '../../../backend/client/client.ts'
import { todayStr } from '../../../domain/calendar.ts'
import {
  type BoardGroups,
  buildExBoard,
  type HeldSet,
  libraryBoard,
  normalizeExName,
} from '../../../domain/training/record-boards.ts'
import { sb } from '../../backend.ts'
import { reading, together } from '../../session/reading.ts'
import { settings } from '../../settings.ts'
import { type Chosen, exerciseChoice, firstExercise, modeTabs } from '../../shared/records/choose.ts'
import { strengthPodium } from '../../shared/records/podium.ts'
import { type StepsBoard, stepsView } from '../../shared/records/steps.ts'
import { changed } from '../../ui/draw.ts'
import { empty } from '../../ui/loading.ts'
import { openSheet } from '../../ui/sheet.ts'

interface Boards {
  holders: readonly HeldSet[]
  groups: BoardGroups
  steps: StepsBoard
}

type Exercise = Pick<Chosen, 'recMuscle' | 'recExercise'>

const records = { recMode: 'strength' as Chosen['recMode'], chosen: null as Exercise | null }

/** The day whose boards are shown: they are read once on each. */
let today = { day: '' }
const boards = reading(readBoards)

export function openRecords(): void {
  if (today.day !== todayStr()) today = { day: todayStr() }
  openSheet({ title: '🏆 שיאי נבחרת', place: 'wide' }, view)
  if (!boards.of(today)) void boards.load(today)
}

const view = (): TemplateResult => html`
  <div class="stack">
    ${modeTabs(records.recMode, (recMode) => set({ recMode }))}
    ${boards.view(today, 'השיאים לא נטענו', board, 5)}
  </div>`

function board({ steps, groups, holders }: Boards): TemplateResult {
  const { recMode, chosen } = records
  if (recMode === 'steps') return stepsView(steps)
  if (!groups.size) return empty({ text: 'אין תרגילים מורכבים במאגר — סמן תרגילים כ"מורכב" בניהול תרגילים' })
  const shown = chosen ?? firstExercise(groups, '', holders, normalizeExName)
  return html`
    ${exerciseChoice(groups, { recMode, ...shown }, (recMuscle, recExercise) => set({ chosen: { recMuscle, recExercise } }))}
    ${strengthPodium(buildExBoard(holders, shown.recExercise, normalizeExName), 'אין תוצאות עדיין לתרגיל זה 💪')}`
}

function set(change: Partial<typeof records>): void {
  Object.assign(records, change)
  changed()
}

const PLACES = 10

async function readBoards({ day }: typeof today): Promise<Answer<Boards>> {
  const me = settings.adminEmail
  const walked = () => sb.from('steps_logs').select('client_email,steps').eq('log_date', day)
  const { data, error } = await together({
    holders: sb.rpc('record_holders', { p_board: 'all' }),
    library: sb.from('exercises').select('name,muscle_group,compound').order('name'),
    first: walked().order('steps', 'desc').limit(PLACES),
    own: walked().eq('client_email', me),
  })
  if (error) return { data: null, error }
  const walkers = [...data.first.filter(({ client_email }) => client_email !== me), ...data.own]
  const people = await sb
    .from('clients')
    .select('email,name')
    .in('email', [me, ...walkers.map(({ client_email }) => client_email)])
  if (people.error) return people
  const names = new Map(people.data.map(({ email, name }) => [email, name?.trim()]))
  const shown = (email: string) => names.get(email) || email.split('@')[0]!
  const holders = data.holders as HeldSet[]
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
        places: PLACES,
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
