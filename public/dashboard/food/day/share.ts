/** The menu's last tile: it sums up the day, and creates a picture of it for phone stories. */
import { html, type TemplateResult } from 'lit-html'
import { counted, number } from '../../../../domain/numbers.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { press } from '../../../ui/button.ts'
import { toast } from '../../../ui/toast.ts'
import { renderNutritionShareImage } from '../../app/stories/nutrition-picture.ts'
import { shareStory } from '../../app/stories/share.ts'
import { nutritionPlanLocal } from '../../read.ts'
import type { Today } from '../../state.ts'
import { foodReading } from './day.ts'
import { eatenOf } from './menu-day.ts'
import { nutritionStreak } from './streak.ts'
import type { Tile } from './tiles.ts'

export function shareTile(today: Today, tiles: readonly Tile[]): TemplateResult {
  const done = tiles.filter(({ isEaten }) => isEaten).length
  return html`
    <button
      type="button" class=${`door ${done === tiles.length ? 'full' : ''}`}
      ?disabled=${foodReading(today) !== 'read'}
      @click=${press(() => openDayShare(today, tiles))}
    >
      <span class="icon" aria-hidden="true">🍽️</span>
      <b>סיכום יומי<span class="unseen"> — צור תמונה לשיתוף</span></b>
      <span class="quiet" aria-hidden="true">${number(Math.round(eatenOf(today, tiles).eaten.calories))} קק"ל · <bdi>${done}/${tiles.length}</bdi></span>
      <b class="strip open" aria-hidden="true">📸 צור תמונה</b>
    </button>`
}

/** Loaded when the tab opens: browsers allow sharing only for a moment after a tap, too short for a request. */
const earlierDays = reading((_today: Today) => sb.rpc('own_eaten_meals'))

export const loadStreak = earlierDays.load

/** Returns 0 while the earlier days haven't loaded. The picture then mentions no streak. */
function streakOf(today: Today, tiles: readonly Tile[]): number {
  const earlier = earlierDays.of(today)
  if (!earlier) return 0
  const menu = nutritionPlanLocal()
  const meals = tiles.flatMap(({ meal, isEaten }) => (isEaten ? meal.meal : []))
  const days = earlier.filter(({ log_date }) => log_date !== today.date)
  return nutritionStreak(menu, [...days, { log_date: today.date, meals }], today.date)
}

async function openDayShare(today: Today, tiles: readonly Tile[]): Promise<void> {
  toast('מכין תמונה…', 'info', { seconds: 4 })
  const streak = streakOf(today, tiles)
  const meals = tiles.filter(({ isEaten }) => isEaten).length
  const day = { ...eatenOf(today, tiles), meals, mealsTotal: tiles.length, streak }
  await shareStory(() => renderNutritionShareImage(day), {
    fileName: 'nutrition-summary.png',
    title: 'סיכום תזונה',
    text: `סגרתי את התפריט של היום 🍽️ ${streak ? `${counted(streak, 'יום אחד', 'ימים')} ברצף ` : ''}`,
  })
}
