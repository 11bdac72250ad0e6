/** The newest movements of the coach's AI credits. */
import { html } from 'lit-html'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { movementRow } from '../../../shared/credits/ledger.ts'
import { empty } from '../../../ui/loading.ts'
import { panel } from '../../state.ts'

/**
 * The newest 100 rows of this coach. The second sort by id decides between rows with the same
 * created_at, so neither the order nor the cut at 100 varies from one read to the next.
 */
const history = reading((_opening: object) =>
  sb
    .from('token_usage')
    .select()
    .eq('coach_email', panel.coachEmail)
    .order('created_at', 'desc')
    .order('id', 'desc')
    .limit(100),
)

export function historyView(opening: object): unknown {
  history.begin(opening)
  return history.view(opening, `שגיאה: ${history.failure(opening)?.message}`, (rows) =>
    rows.length
      ? html`<ul class="list">${rows.map(movementRow)}</ul>`
      : empty({ icon: '🧾', text: 'אין תנועות טוקנים עדיין' }),
  )
}
