/** Draws a picture for phone stories: what the trainee ate of today's menu. */
import { number } from '../../../../domain/numbers.ts'
import type { Values } from '../../../../domain/nutrition/menu.ts'
import { HEIGHT, type Pen } from './pen.ts'
import { type Capsule, drawStory } from './story.ts'

/**
 * Turns a day's nutrition figures into the description of a story picture, which the shared story
 * code then draws. Whether the whole menu was eaten is worked out once and decides the ring's
 * emoji and colour, the meal capsule's colour and the closing words. The amounts stay unrounded
 * until they are written, so the bars show the exact share. The cards are passed as functions,
 * which the story code calls with a pen and a position once it has drawn each card's frame.
 */
interface NutritionSummary {
  /** Not rounded. */
  eaten: Values
  /** 0 where there is no target. */
  target: Values
  /** The number of today's meals that are marked as eaten. */
  meals: number
  /**
   * May be 0 on a day without a menu. The ring then stays empty and the day doesn't count as full.
   */
  mealsTotal: number
  /** Days in a row on which the trainee ate the whole menu. */
  streak: number
}

export function renderNutritionShareImage(day: NutritionSummary): Promise<Blob> {
  // Without the first condition, a day with no meals would pass as full, since 0 equals 0. With 3
  // of 4 meals the day isn't full, and the ring is filled to 0.75.
  const isFull = day.mealsTotal > 0 && day.meals === day.mealsTotal
  const { eaten, target } = day
  return drawStory({
    caption: 'סיכום תזונה',
    light: {
      y: HEIGHT * 0.38,
      colours: ['rgb(74 222 128 / 26%)', 'rgb(255 140 0 / 9%)', 'rgb(255 140 0 / 0%)'],
    },
    ring: {
      emoji: isFull ? '✅' : '🍽️',
      size: 96,
      colour: isFull ? '#4ade80' : '#FF8C00',
      share: day.mealsTotal ? day.meals / day.mealsTotal : 0,
    },
    label: 'קלוריות היום',
    value: eaten.calories,
    colours: ['#60a5fa', '#7dd3fc', '#93c5fd'],
    unit: {
      text: target.calories ? `מתוך ${number(Math.round(target.calories))} קק״ל` : 'קק״ל',
      size: 38,
      y: HEIGHT * 0.477,
      fill: 'rgb(255 255 255 / 72%)',
    },
    capsules: { y: HEIGHT * 0.518, list: [mealsEaten(day, isFull), ...streakOf(day)] },
    cards: {
      y: HEIGHT * 0.635,
      height: 236,
      list: [
        macro('חלבון', '#4ade80', eaten.protein, target.protein),
        macro('פחמימה', '#facc15', eaten.carbs, target.carbs),
        macro('שומן', '#f87171', eaten.fat, target.fat),
      ],
    },
    closing: { text: closingWords(day, isFull), y: HEIGHT * 0.815 },
  })
}

/**
 * `rgb` holds bare channels, because the capsule code puts them into colours of different opacity
 * for the fill, the rim and the text.
 */
const mealsEaten = ({ meals, mealsTotal }: NutritionSummary, isFull: boolean): Capsule => ({
  text: `${meals}/${mealsTotal}  ארוחות סומנו`,
  rgb: isFull ? '74 222 128' : '255 255 255',
  height: 60,
  size: 34,
  rim: true,
})

/**
 * Returns a list, so that a streak of 0 adds no capsule when it is spread. Capsules start 92 px
 * apart, so this one begins 32 px below the 60 px meal capsule.
 */
const streakOf = ({ streak }: NutritionSummary): Capsule[] =>
  streak > 0
    ? [
        {
          text: `🔥  ${streak === 1 ? 'יום אחד' : `${streak}  ימים`} ברצף`,
          rgb: '255 215 0',
          height: 68,
          size: 38,
          rim: true,
        },
      ]
    : []

function closingWords({ streak }: NutritionSummary, isFull: boolean): string {
  // An unfinished day gets this line even during a long streak.
  if (!isFull) return 'כל ארוחה שמסומנת היא צעד קדימה'
  return streak > 1 ? 'עקביות היא מה שעושה את ההבדל' : 'סגרתי את התפריט של היום'
}

const BAR = { width: 196, height: 12, radius: 6 }

/**
 * Takes the figures now and returns the function that draws later, where `x` is the middle of the
 * card and `y` its top.
 */
const macro =
  (name: string, colour: string, value: number, target: number) => (pen: Pen, x: number, y: number) => {
    const grams = (amount: number) => `${number(Math.round(amount))}g`
    pen.write(grams(value), y + 100, { size: 72, weight: 900, fill: colour, x, ltr: true })
    pen.write(name, y + 148, { size: 30, fill: 'rgb(255 255 255 / 70%)', x })
    // `x` becomes the left edge here: a bar of 196 px starts 98 px left of the middle.
    const bar = { ...BAR, x: x - BAR.width / 2, y: y + 176 }
    pen.box({ ...bar, fill: 'rgb(255 255 255 / 12%)' })
    // Without a target the empty track remains, and the division below is skipped.
    if (!(target > 0)) return
    // Eating beyond the target fills the bar and no more: 150 g of 120 g gives 1, not 1.25.
    const share = Math.min(1, Math.max(0, value / target))
    // At least 12 px wide, twice the radius, so that the ends stay round. For 3 g of 150 g the
    // share is 0.02, or 3.92 px, and 12 px are drawn.
    if (share) pen.box({ ...bar, width: Math.max(12, share * BAR.width), fill: colour })
    pen.write(grams(target), y + 220, { size: 24, fill: 'rgb(255 255 255 / 55%)', x, ltr: true })
  }
