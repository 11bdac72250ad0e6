/** Shows the coach's menu as tiles, with the sums of what is eaten. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { number } from '../../../../domain/numbers.ts'
import { DAY_KINDS, planSum, type Values } from '../../../../domain/nutrition/menu.ts'
import { press } from '../../../ui/button.ts'
import { empty } from '../../../ui/loading.ts'
import { peakDayOn } from '../../body/peak-week/plan.ts'
import { nutritionPlanLocal } from '../../read.ts'
import type { Today } from '../../state.ts'
import { foodReading, targetsOn } from './day.ts'
import { chooseDayKind, dayKind, dayNotice, offeredKinds } from './day-kind.ts'
import { openMealOptions } from './meal-window.ts'
import { eatenOf, tilesOf } from './menu-day.ts'
import { shareTile } from './share.ts'
import { sumsRow } from './sums.ts'
import { mealIcon, type Tile } from './tiles.ts'
import { unreadLine, unsavedLine } from './unsaved.ts'

/** `modes`: the switch to the trainee's own values, if there are both. */
export function menuView(today: Today, modes: unknown): TemplateResult {
  const tiles = tilesOf(today)
  return html`
    ${tiles.length ? daySummary(today, tiles) : nothing}
    ${modes}
    ${dayKinds(today)}
    ${unreadLine(today)}
    ${
      tiles.length
        ? html`<div class="meals">${tiles.map((tile) => mealTile(today, tile))}${shareTile(today, tiles)}</div>`
        : empty({ text: 'אין ארוחות מוגדרות ליום זה 🥗' })
    }
    ${unsavedLine(tiles.some(({ isUnsaved }) => isUnsaved))}`
}

/** The macros have the same colours on the day's shared picture. */
const SUMS: readonly (readonly [value: keyof Values, label: string, colour: string, unit: string])[] = [
  ['calories', 'קלוריות', '#60a5fa', ''],
  ['protein', 'חלבון', '#4ade80', 'g'],
  ['carbs', 'פחמימה', '#facc15', 'g'],
  ['fat', 'שומן', '#f87171', 'g'],
]

function daySummary(today: Today, tiles: readonly Tile[]): TemplateResult {
  const { eaten, target } = eatenOf(today, tiles)
  const isKnown = foodReading(today) === 'read'
  return html`
    <section class="card eaten">
      <h2 class="quiet">סיכום היום — מה שסומן כנאכל</h2>
      ${sumsRow(
        SUMS.map(([value, label, colour, unit]) => {
          const max = Math.round(target[value])
          return {
            label,
            colour,
            value: isKnown ? Math.round(eaten[value]) : null,
            target: max,
            note: html`/ <bdi>${number(max)}${unit}</bdi>`,
          }
        }),
      )}
    </section>`
}

/**
 * Lets the trainee choose the kind of day, if the menu knows any. Shows the calorie target for each, or the sum of its
 * meals without one. If the sum differs from the target, it is shown below.
 */
export function dayKinds(today: Today): TemplateResult | typeof nothing {
  const menu = nutritionPlanLocal()
  const kinds = offeredKinds(menu)
  if (!kinds.length) return nothing
  const chosen = dayKind(today)
  const isPeakDay = !!peakDayOn(today.date) // it has targets of its own
  return html`
    <div class="day-kinds" role="group" aria-label="סוג היום">
      ${kinds.map((kind) => {
        const sum = planSum(menu, 'calories', kind)
        const target = (!isPeakDay && Math.round(targetsOn(today, kind).calories)) || sum
        return html`
          <button type="button" class="tile" aria-pressed=${kind === chosen} @click=${() => chooseDayKind(today, kind)}>
            <span>${DAY_KINDS[kind]}${target === sum ? nothing : html`<small>בתפריט ${number(sum)}</small>`}</span>
            <b class="num">${number(target)}</b>
          </button>`
      })}
    </div>
    ${dayNotice(today) ? html`<p class="explained notice" role="status"><small>🔄 ${dayNotice(today)}</small></p>` : nothing}
    <p class="quiet explained"><small>📋 התפריט מותאם לסוג היום שבחרת · המספר הוא קלוריות ליום</small></p>`
}

function mealTile(today: Today, tile: Tile): TemplateResult {
  const { meal, totals, isEaten, isEmpty } = tile
  const calories = isEmpty ? '—' : `${number(Math.round(totals.calories))} קק"ל`
  return html`
    <button
      type="button" class=${`door ${isEaten ? 'good' : 'gold'}`} aria-description=${isEmpty ? 'עדיין ריקה' : calories} @click=${press(() => openMealOptions(today, tile))}
    >
      <span class="icon" aria-hidden="true">${mealIcon(meal.meal)}</span>
      <b class="tone">${meal.meal}${isEaten ? html`<span class="unseen"> — נאכל</span>` : nothing}</b>
      <span class="quiet" aria-hidden="true">${calories}</span>
      ${strip(tile)}
    </button>`
}

/** Renders the label at the bottom of a tile: its state, or what to do. */
function strip({ isEaten, isEmpty, isUnsaved, options }: Tile): TemplateResult {
  const [tone, text] = isUnsaved
    ? ['warn', 'לא נשמר']
    : isEaten
      ? ['good', '✓ נאכל']
      : isEmpty
        ? ['open', 'עדיין ריקה']
        : options.length > 1
          ? ['accent', `${options.length} אפשרויות`]
          : ['open', 'בחר וסמן']
  return html`<b class=${`strip ${tone}`} aria-hidden="true">${text}</b>`
}
