/** Shows today's food against the coach's targets, with forms for adding foods. */
import { html, type TemplateResult } from 'lit-html'
import { number } from '../../../../domain/numbers.ts'
import { MEAL_TYPES } from '../../../../domain/nutrition/eaten.ts'
import { macroSum, type Values } from '../../../../domain/nutrition/menu.ts'
import { press } from '../../../ui/button.ts'
import { date } from '../../../ui/dates.ts'
import { update } from '../../../ui/draw.ts'
import { empty, loading } from '../../../ui/loading.ts'
import { choice } from '../../../ui/tabs.ts'
import { toast } from '../../../ui/toast.ts'
import { loadAndOpen } from '../../soon.ts'
import type { Today } from '../../state.ts'
import { dayCards } from './cards.ts'
import { eatenFoods, foodDayAnswer, foodReading, targetsOn } from './day.ts'
import { manualFood } from './manual-food.ts'
import { dayKinds } from './menu-view.ts'
import { searchRow } from './search-row.ts'
import { sumsRow } from './sums.ts'
import './track.css'
import { typed } from './typed.ts'
import { unreadLine } from './unsaved.ts'

/**
 * The rows are read once per drawing, so the sums and the cards below agree. An empty list doesn't
 * prove that nothing was eaten, because the log may not be loaded yet. That is why `sums` and
 * `nothingYet` each ask `foodReading` as well. The chosen meal lives in `typed`, so it survives a
 * redraw.
 */
export function trackView(today: Today, modes: unknown): TemplateResult {
  const rows = eatenFoods(today.date)
  return html`
    ${modes}
    <section class="card eaten">
      <h2 class="quiet">📅 ${date(today.date)}</h2>
      ${sums(today, macroSum(rows))}
    </section>
    ${dayKinds(today)}
    ${unreadLine(today)}
    <button type="button" class="button" @click=${press(() => openChat(today))}>🤖 תמליץ לי על ארוחה לפי הערכים שנשארו</button>
    ${choice({
      label: 'ארוחה',
      unseen: true,
      chosen: typed.meal,
      choices: MEAL_TYPES.map((type) => [type, type]),
      choose: (meal) => update(typed, { meal }),
    })}
    ${searchRow(today)}
    ${manualFood(today)}
    ${rows.length ? dayCards(today, rows) : nothingYet(today)}`
}

/**
 * Only a log that was read may claim that nothing was eaten. After a failure this stays blank,
 * because `unreadLine` higher up already says so and offers a retry.
 */
const nothingYet = (today: Today): unknown => {
  const reading = foodReading(today)
  if (reading === 'loading') return loading()
  return reading === 'read' ? empty({ text: 'לא נרשם אוכל היום עדיין 🍽️' }) : ''
}

/**
 * Each key reads both the eaten sum and the coach's target, and the order here is the order on the
 * screen.
 */
const SUMS: readonly (readonly [value: keyof Values, label: string, unit: string, colour: string])[] = [
  ['calories', 'קלוריות', 'קק"ל', 'var(--accent-text)'],
  ['protein', 'חלבון', 'g', '#4ade80'],
  ['carbs', 'פחמימה', 'g', '#60a5fa'],
  ['fat', 'שומן', 'g', '#facc15'],
]

/** Compares with the coach's targets only. A value without a target is shown alone. */
function sums(today: Today, sum: Values): TemplateResult {
  // Until the log is read, the sum covers only the rows at hand, so the value is passed as null
  // and not as a misleading 0.
  const isKnown = foodReading(today) === 'read'
  const targets = targetsOn(today)
  return sumsRow(
    SUMS.map(([value, label, unit, colour]) => {
      const target = targets[value]
      // Eating 1500 of 2000 gives 75, and 2600 of 2000 stops at 100, while the value itself still
      // shows the full 2600. A missing or zero target gives 0, which also avoids dividing by zero.
      const percent = target && isKnown ? Math.min(100, Math.round((sum[value] / target) * 100)) : 0
      return {
        label,
        colour,
        value: isKnown ? Math.round(sum[value]) : null,
        target,
        note: target ? html`/ <bdi>${number(target)} ${unit}</bdi>` : unit,
        reached: target ? `(${percent}%)` : undefined,
      }
    }),
  )
}

/** Needs the food log: the chat starts with what is left of the day. */
async function openChat(today: Today): Promise<void> {
  // An error keeps the chat closed. `openAiChat` writes its greeting from the remaining values
  // only while its history is empty, so a greeting based on an unread log would stay there.
  const { error } = await foodDayAnswer(today)
  if (error) toast('מה שרשמת היום לא נטען. נסה שוב.', 'err')
  else
    await loadAndOpen(async () => {
      // Imported on demand, so the chat's code isn't loaded together with this view. The callback
      // returns the opener and leaves calling it to `loadAndOpen`.
      const { openAiChat } = await import('../food-chat/chat.ts')
      return () => openAiChat(today)
    })()
}
