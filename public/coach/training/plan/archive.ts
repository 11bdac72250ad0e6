/** The trainee's replaced plans: blocks that can be looked up, brought back or deleted. */
import { html, nothing, type TemplateResult } from 'lit-html'
import {
  archived,
  blockCounts,
  nextBlockLabel,
  restored,
  withoutBlock,
} from '../../../../domain/training/archive.ts'
import type { ArchiveBlock } from '../../../../domain/training/plan.ts'
import { ask, askText } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { fold } from '../../../ui/fold.ts'
import { toast } from '../../../ui/toast.ts'
import { mayEdit, requireEdit } from '../../edit-rights.ts'
import { changePlan, training } from './plan.ts'
import { saveTraining } from './save.ts'

export function renderArchiveList(): TemplateResult {
  const { archive } = training.plan
  return fold({
    id: 'training-archive',
    level: 3,
    title: '📂 ארכיון תוכניות (בלוקים)',
    summary: archive.length || 'אין בלוקים בארכיון',
    // The same check as in the summary: with 0 blocks both show the text for an empty archive, in
    // place of a number and a bare list.
    body: () =>
      archive.length
        ? html`<ul class="list">${archive.map(blockRow)}</ul>`
        : html`<p class="quiet">אין בלוקים בארכיון</p>`,
  })
}

/**
 * A block is known to its buttons by its place in the archive. Both actions therefore depend on
 * the index still meaning the block that was drawn.
 */
function blockRow(block: ArchiveBlock, index: number): TemplateResult {
  const { days, exercises } = blockCounts(block)
  // The separator belongs to the date, so a block without a date begins with its number of days.
  const when = block.archived_at ? `${date(block.archived_at)} · ` : ''
  return html`
    <li class="item row wrap archived">
      <span class="text"><b>${block.label}</b><small>${when}${days} ימים · ${exercises} תרגילים</small></span>
      ${
        mayEdit()
          ? html`
            <button class="button small" @click=${press(() => restoreArchiveBlock(index))}>↩ שחזר לפעיל</button>
            <button class="button small" @click=${press(() => deleteArchiveBlock(index))}>🗑 מחק</button>`
          : nothing
      }
    </li>`
}

export async function archiveCurrentPlan(): Promise<void> {
  if (!requireEdit()) return
  // Keeps the card from before the question, to be compared after it.
  const { card, plan } = training
  if (!plan.active.length) return toast('אין תוכנית פעילה לארכוב', 'err')
  const label = await askText('שם לבלוק בארכיון:', { value: nextBlockLabel(plan.archive) })
  // Null is a cancelled question, while an empty name would go on. If another card was opened in
  // the meantime, `training` holds that trainee's plan, and archiving now would move the wrong
  // one.
  if (label === null || training.card !== card) return
  // Works on the plan as it is now, not on the one read before the question, so changes made in
  // between are kept.
  changePlan((now) => archived(now, label))
  await store('התוכנית הועברה לארכיון ✓', 'שגיאה בשמירת הארכיון')
}

/**
 * No question stands between the press and the change, so the card and the block aren't compared
 * again as they are in deletion.
 */
async function restoreArchiveBlock(index: number): Promise<void> {
  if (!requireEdit()) return
  changePlan((now) => restored(now, index))
  await store('הבלוק שוחזר לתוכנית הפעילה ✓')
}

async function deleteArchiveBlock(index: number): Promise<void> {
  if (!requireEdit()) return
  const { card } = training
  const block = training.plan.archive[index]
  if (!(await ask('למחוק את הבלוק מהארכיון לצמיתות?', { yes: 'מחק', danger: true }))) return
  // The same index may hold another block after the wait. If block 0 of three was removed, index 1
  // now holds the former third. Comparing the object itself catches this, and the deletion is
  // dropped.
  if (training.card !== card || training.plan.archive[index] !== block) return
  changePlan((now) => ({ ...now, archive: withoutBlock(now.archive, index) }))
  await store('הבלוק נמחק ✓')
}

/**
 * The plan has already changed in the editor when this runs, and a failed save doesn't undo it.
 * Only true and exactly false are announced; any other result of `saveTraining` passes without a
 * toast here.
 */
async function store(done: string, failed = 'שגיאה בשמירה'): Promise<void> {
  const isSaved = await saveTraining(true)
  if (isSaved) toast(done)
  else if (isSaved === false) toast(failed, 'err')
}
