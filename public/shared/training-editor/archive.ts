/** The archive of a trainee's earlier training plans, called blocks. Each can be restored or deleted. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { counted } from '../../../domain/numbers.ts'
import {
  archived,
  blockCounts,
  nextBlockLabel,
  restored,
  withoutBlock,
} from '../../../domain/training/archive.ts'
import type { ArchiveBlock } from '../../../domain/training/plan.ts'
import { ask, askText } from '../../ui/ask.ts'
import { press } from '../../ui/button.ts'
import { date } from '../../ui/dates.ts'
import { fold } from '../../ui/fold.ts'
import type { MenuItem } from '../../ui/menu.ts'
import { toast } from '../../ui/toast.ts'
import { notSaved } from '../plans/stored.ts'
import { withCurrentWeights } from './copied-weights.ts'
import { changePlan, type EditedPlan } from './plan.ts'
import { saveTraining } from './saving.ts'

/**
 * Shows nothing only when there are neither active days nor archived blocks. With an active plan
 * and an empty archive the fold still appears and says that the archive is empty. The index given
 * to each row is the block's position in `plan.now.archive`, and the row's buttons use it to find
 * the block again.
 */
export function renderArchiveList(plan: EditedPlan): TemplateResult | typeof nothing {
  const { active, archive } = plan.now
  if (!active.length && !archive.length) return nothing
  return fold({
    id: 'training-archive',
    level: 3,
    icon: '📂',
    title: 'ארכיון תוכניות (בלוקים)',
    summary: archive.length || 'אין בלוקים בארכיון',
    body: () =>
      archive.length
        ? html`<ul class="list">${archive.map((block, index) => blockRow(plan, block, index))}</ul>`
        : html`<p class="quiet">אין בלוקים בארכיון</p>`,
  })
}

/**
 * Both handlers keep the index from this render, not the block, so they look the block up when
 * pressed and compare it again after each wait.
 */
function blockRow(plan: EditedPlan, block: ArchiveBlock, index: number): TemplateResult {
  const { days, exercises } = blockCounts(block)
  // A block without `archived_at` gets no date and no separator, so its line starts with the
  // number of days.
  const when = block.archived_at ? `${date(block.archived_at)} · ` : ''
  return html`
    <li class="item row wrap archived">
      <span class="text"><b>${block.label}</b><small>${when}${counted(days, 'יום אחד', 'ימים')} · ${counted(exercises, 'תרגיל אחד', 'תרגילים')}</small></span>
      ${
        plan.page.mayEdit()
          ? html`
            <button class="button small" @click=${press(() => restoreArchiveBlock(plan, index))}>↩ שחזר לפעיל</button>
            <button class="button small" @click=${press(() => deleteArchiveBlock(plan, index))}>🗑 מחק</button>`
          : nothing
      }
    </li>`
}

/** The menu item that archives the current plan, for pages that have an archive. */
export const archiveTool = (plan: EditedPlan): MenuItem => ({
  icon: '🗄️',
  label: 'ארכב תוכנית נוכחית',
  run: () => archiveCurrentPlan(plan),
})

/**
 * Refuses an empty plan before asking for a name. A null answer stops it, and so does a page that
 * was closed during the question.
 */
async function archiveCurrentPlan(plan: EditedPlan): Promise<void> {
  const { page, now } = plan
  if (!page.requireEdit()) return
  if (!now.active.length) return toast('אין תוכנית פעילה לארכוב', 'err')
  const label = await askText('שם לבלוק בארכיון:', { value: nextBlockLabel(now.archive) })
  if (label === null || !page.isOpen()) return
  // `now` was read before the question, so the new state is computed from the callback's argument
  // instead.
  changePlan(plan, (before) => archived(before, label))
  await store(plan, 'התוכנית הועברה לארכיון ✓', 'שגיאה בשמירת הארכיון')
}

/**
 * Settles the weights first, which may load workouts and ask the coach, and only then changes the
 * plan. Until that point the archive is untouched.
 */
async function restoreArchiveBlock(plan: EditedPlan, index: number): Promise<void> {
  if (!plan.page.requireEdit()) return
  const block = plan.now.archive[index]!
  const fitting = await withCurrentWeights(plan, block)
  // The archive may have changed during the wait. If the block at index 0 was deleted meanwhile,
  // index 1 now holds a different block or none, and going on would restore the wrong one.
  // Comparing the object itself catches this.
  if (!plan.page.isOpen() || plan.now.archive[index] !== block) return
  // `with` returns a copy of the archive in which the adjusted block takes the old one's place, so
  // `restored` finds it at the same index.
  changePlan(plan, ({ active, archive }) =>
    restored({ active, archive: archive.with(index, fitting) }, index),
  )
  await store(plan, 'הבלוק שוחזר לתוכנית הפעילה ✓')
}

async function deleteArchiveBlock(plan: EditedPlan, index: number): Promise<void> {
  if (!plan.page.requireEdit()) return
  // Read before the question, to check afterwards that the index still points to the block the
  // coach agreed to delete.
  const block = plan.now.archive[index]
  if (!(await ask('למחוק את הבלוק מהארכיון לצמיתות?', { yes: 'מחק', danger: true }))) return
  if (!plan.page.isOpen() || plan.now.archive[index] !== block) return
  changePlan(plan, (now) => ({ ...now, archive: withoutBlock(now.archive, index) }))
  await store(plan, 'הבלוק נמחק ✓')
}

/**
 * Tells the coach how saving went. Only an exact `false` counts as a failure: any other falsy
 * result shows no message at all. The reason in `plan.error` is used if there is one, otherwise
 * the plain `failed` text.
 */
async function store(plan: EditedPlan, done: string, failed = 'שגיאה בשמירה'): Promise<void> {
  const isSaved = await saveTraining(plan, true)
  if (isSaved) toast(done)
  else if (isSaved === false) toast(plan.error ? notSaved(plan.error, failed) : failed, 'err')
}
