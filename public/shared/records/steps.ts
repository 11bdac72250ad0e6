/** The ranking of today's steps, and the field where users enter their own. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { number } from '../../../domain/numbers.ts'
import { succeeded } from '../../rows/answers.ts'
import { storeRow } from '../../rows/latest.ts'
import { press } from '../../ui/button.ts'
import { date } from '../../ui/dates.ts'
import { changed, update } from '../../ui/draw.ts'
import { numberInput } from '../../ui/field.ts'
import { stepsPodium } from './podium.ts'

export interface Walker {
  name: string
  steps: number
  is_me: boolean
}

export interface StepsBoard {
  readonly day: string
  /** The signed-in user. A function, because their email address can change while the page is open. */
  me(): { email: string; name: string }
  /** Number of ranks shown. */
  readonly ranks: number
  walkers: readonly Walker[]
  /** Unsaved value of the field. Undefined: the field shows the stored value. */
  typed?: number | null
  isSaving?: boolean
}

export function stepsView(board: StepsBoard): TemplateResult {
  const own = board.walkers.find(({ is_me }) => is_me)
  const ranked = board.walkers.toSorted((a, b) => b.steps - a.steps).slice(0, board.ranks)
  return html`
    <p class="quiet">📅 היום — ${date(board.day)}</p>
    <form class="own-steps" @submit=${press(() => logSteps(board))}>
      ${numberInput({
        label: 'הצעדים שלי היום',
        placeholder: 'כמה צעדים עשית היום?',
        whole: true,
        min: 0,
        value: board.typed === undefined ? own?.steps : board.typed,
        input: (steps) => {
          board.typed = steps
        },
      })}
      <button class="button main">${board.isSaving ? 'שומר...' : 'שמור'}</button>
    </form>
    ${stepsPodium(ranked, 'אף מתאמן לא רשם צעדים היום עדיין 🚶')}
    ${own ? html`<p class="own-record">👤 הצעדים שלי היום: <b>${number(own.steps)}</b></p>` : nothing}`
}

/** Saves the user's steps. A later number replaces an earlier one of the same day. */
async function logSteps(board: StepsBoard): Promise<void> {
  const { typed: steps, day } = board
  if (!steps || !(steps > 0)) return
  update(board, { isSaving: true })
  const { email, name } = board.me()
  const answer = await storeRow(
    'steps_logs',
    { client_email: email, log_date: day },
    { steps },
    { ifNew: {} },
  )
  board.isSaving = false
  if (succeeded(answer, 'הצעדים לא נשמרו', 'שגיאה בשמירה')) {
    const own = { name, steps, is_me: true }
    board.walkers = [...board.walkers.filter(({ is_me }) => !is_me), own]
    if (board.typed === steps) board.typed = undefined
  }
  changed()
}
