/** The food that the trainee logged in the last days, by meal. */
import { html, nothing } from 'lit-html'
import { addDays, currentDay } from '../../../../domain/calendar.ts'
import { number } from '../../../../domain/numbers.ts'
import { type EatenMeal, eatenMeals, gramsEaten, WATER } from '../../../../domain/nutrition/eaten.ts'
import { macroSum } from '../../../../domain/nutrition/menu.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { weekdayDate } from '../../../ui/dates.ts'
import { fold } from '../../../ui/fold.ts'
import type { Section } from '../../../ui/sections.ts'
import { trend } from '../../../ui/trend.ts'
import type { Card } from '../../card.ts'
import './eaten.css'

const DAYS = 7

/**
 * Today is included, so the range starts at 1 - 7 = -6 days. The order by creation time survives
 * the later grouping, which keeps the foods of each day in the order they were logged.
 */
const foods = reading(({ email }: Card) =>
  sb
    .from('food_logs')
    .select('log_date,meal_type,food_name,grams,calories,protein,carbs,fat')
    .eq('client_email', email)
    .gte('log_date', addDays(currentDay(), 1 - DAYS))
    .order('created_at'),
)
type Food = NonNullable<ReturnType<typeof foods.of>>[number]

/** The trainee's coach sees it, but deputies don't. */
export const eatenSection: Section<Card> = {
  id: 'eaten',
  view(card) {
    // Null leaves the section out for a deputy, before any food is read.
    if (card.isDeputy) return null
    // Until rows are there an empty list stands in, so the grouping and the trend can run;
    // `foods.view` gets the failure text for the body.
    const days = daysOf(foods.of(card) ?? [])
    // Undefined if today has no food, or only water, and the summary then says that nothing was
    // logged today.
    const today = days.get(currentDay())
    // The days come newest first, so their calories are reversed to let the bars run from oldest
    // to newest. Days without food get no bar.
    return fold({
      id: 'eaten',
      icon: '🍽️',
      title: 'מה נאכל',
      summary: foods.gist(card, () =>
        today ? html`היום <b class="num">${calories(today)}</b> קל׳` : 'היום עוד לא נרשם',
      ),
      trend: trend([...days.values()].map((rows) => macroSum(rows).calories).reverse(), 'bars'),
      body: () => foods.view(card, 'יומן האכילה לא נטען', () => list(days)),
    })
  },
  load: foods.load,
  follows: true,
}

/** Groups foods by day, newest first. A day with nothing but water is left out. */
function daysOf(rows: readonly Food[]): ReadonlyMap<string, readonly Food[]> {
  const eaten = rows.filter(({ meal_type }) => meal_type !== WATER)
  // The set leaves one entry per date. Sorting as text matches the calendar because year, month
  // and day stand in that order.
  const days = [...new Set(eaten.map(({ log_date }) => log_date))].sort().reverse()
  // A map keeps the order of insertion, and both the list and the trend rely on it being newest
  // first.
  return new Map(days.map((day) => [day, eaten.filter(({ log_date }) => log_date === day)]))
}

/**
 * Only the day at index 0, the newest, starts open. The date in the id keeps the folds of
 * different days apart.
 */
const list = (days: ReadonlyMap<string, readonly Food[]>) =>
  days.size
    ? [...days].map(([day, rows], index) =>
        fold({
          id: `eaten-${day}`,
          level: 3,
          title: weekdayDate(day),
          summary: html`<b class="num">${calories(rows)}</b> קל׳`,
          startsOpen: !index,
          body: () =>
            html`<div class="eaten-day"><p>${values(rows)}</p><dl class="stack tight">${eatenMeals(rows).map(meal)}</dl></div>`,
        }),
      )
    : html`<p class="quiet">המתאמן לא רשם מה אכל ב־${DAYS} הימים האחרונים</p>`

/**
 * The dot goes before each food but the first, and grams are left out where the amount comes to 0.
 */
const meal = ({ title, rows }: EatenMeal<Food>) => html`
  <dt><bdi>${title}</bdi> <small class="num">${calories(rows)}</small></dt>
  <dd>${rows.map(
    (row, index) =>
      html`${index ? ' · ' : nothing}<bdi>${row.food_name}</bdi>${gramsEaten(row) ? html` ${number(gramsEaten(row))}\u00a0ג׳` : nothing}`,
  )}</dd>`

/**
 * Rounds the sum, not each food: two foods of 100.4 give 200.8 and show 201, where rounding each
 * first would give 200.
 */
const calories = (rows: readonly Food[]): string => number(Math.round(macroSum(rows).calories))

function values(rows: readonly Food[]) {
  const { protein, carbs, fat } = macroSum(rows)
  const grams = (value: number) => number(Math.round(value))
  return html`<b class="num">${calories(rows)}</b> קל׳ · חלבון ${grams(protein)} · פחמימה ${grams(carbs)} · שומן ${grams(fat)}`
}
