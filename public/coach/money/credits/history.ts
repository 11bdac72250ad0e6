/** Where the coach's AI credits went: the newest rows of his ledger. */
import { html, type TemplateResult } from 'lit-html'
import { sb } from '../../../backend.ts'
import { type Movement, movementRow } from '../../../shared/credits/ledger.ts'
import { changed } from '../../../ui/draw.ts'
import { empty, loadFailed, loading } from '../../../ui/loading.ts'
import { recordOf } from '../../../ui/sections.ts'
import { panel } from '../../state.ts'

interface History {
  rows: Movement[] | 'loading'
  error?: string
}

const historyOf = recordOf((_opening: object): History => {
  const history: History = { rows: 'loading' }
  void load(history)
  return history
})

export function historyView(opening: object): TemplateResult {
  const history = historyOf(opening)
  const { rows, error } = history
  if (error) return loadFailed(() => load(history), `שגיאה: ${error}`)
  if (rows === 'loading') return loading()
  if (!rows.length) return empty({ icon: '🧾', text: 'אין תנועות טוקנים עדיין' })
  return html`<ul class="list">${rows.map(movementRow)}</ul>`
}

async function load(history: History): Promise<void> {
  const { data, error } = await sb
    .from('token_usage')
    .select()
    .eq('coach_email', panel.coachEmail)
    .order('created_at', 'desc')
    .order('id', 'desc')
    .limit(100)
  history.rows = data ?? []
  history.error = error?.message
  changed()
}
