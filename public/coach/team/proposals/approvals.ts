/** The sheet where a senior coach reviews the changes that deputies propose to trainees' plans and menus. */
import { html, type TemplateResult } from 'lit-html'
import { shortDay, time } from '../../../ui/dates.ts'
import { eachRow } from '../../../ui/list-row.ts'
import { empty } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { loadDeputyState, teamView } from '../../deputies.ts'
import { type Proposal, panel } from '../../state.ts'
import { decisions } from './decide.ts'
import { previewChange } from './preview.ts'
import './approvals.css'

/**
 * Labels for the kinds of proposal. A kind that has no entry here is shown by its raw name,
 * through the `??` in `row`.
 */
const KINDS: Readonly<Record<string, string>> = {
  training_plan: '🏋️ תוכנית אימון',
  nutrition_plan: '🥗 תפריט תזונה',
}

/**
 * Shows the proposals already in `panel` and then refreshes them. The first in the list, at index
 * 0, gets the highlighted approve button.
 */
export async function openApprovals(): Promise<void> {
  openSheet({ title: '📝 שינויים ממתינים לאישור', layout: 'side' }, () =>
    teamView(() =>
      panel.pendingForMe.length
        ? html`<ul class="stack approvals">${eachRow(panel.pendingForMe, (proposal, index) =>
            row(proposal, !index),
          )}</ul>`
        : empty({ text: '✅ אין שינויים ממתינים' }),
    ),
  )
  await loadDeputyState()
}

/**
 * `decisions` gets no `decided` callback here, so this sheet stays open after a decision and the
 * coach can go on to the next proposal. The preview does pass one, to close itself.
 */
const row = (proposal: Proposal, isMain: boolean): TemplateResult => html`
  <li class="card">
    <b>${KINDS[proposal.kind] ?? proposal.kind}</b>
    <p><bdi>${proposal.summary}</bdi></p>
    <small class="quiet">
      מאת <bdi dir="ltr">${proposal.deputy_email}</bdi> · ${shortDay(proposal.created_at)}, ${time(proposal.created_at)}
    </small>
    <div class="buttons">
      <button class="button" @click=${() => previewChange(proposal)}>👁 הצג</button>
      ${decisions(proposal, { isMain })}
    </div>
  </li>`
