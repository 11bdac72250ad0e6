/** Renders one meal of the menu: a line with its totals, which opens to show its foods. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { live } from 'lit-html/directives/live.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { number } from '../../../domain/numbers.ts'
import {
  DAY_KINDS,
  dayKindOf,
  MEAL_KINDS,
  type Meal,
  mealAverage,
  mealKind,
  mealKindIcon,
} from '../../../domain/nutrition/menu.ts'
import { press } from '../../ui/button.ts'
import { selectField } from '../../ui/field.ts'
import { fold, inPieces } from '../../ui/fold.ts'
import { editIcon } from '../../ui/icons.ts'
import { type MenuItem, menuButton } from '../../ui/menu.ts'
import { idOf, keyOf } from '../../ui/records.ts'
import { keepPosition } from '../../ui/under-thumb.ts'
import { walkFields } from '../../ui/walk-fields.ts'
import { chipRows } from './chips.ts'
import { copyMeal } from './clipboards.ts'
import { isFoldedFood, itemRow } from './item.ts'
import { addItem, endMeal, removeMeal, toggleFields, toggleMealCollapse } from './meal-changes.ts'
import { changeMeal, type EditedMenu, isOpen, itemsOf } from './menu.ts'
import { choosesOne, mergeDown, optionPart, optionTabs, shownOption, split } from './options.ts'
import './meal.css'

/**
 * Handles Enter, so that a whole meal can be typed without leaving the keyboard: name, amount, next name. Enter on a
 * food without a name ends the meal.
 */
function walk(menu: EditedMenu, meal: Meal) {
  // Enter can stop at the meal's name, at a food line that isn't expanded, and at the inputs of a
  // meal's own foods or of an option's foods.
  const go = walkFields({
    fields: '.meal-name, .menu-food[aria-expanded="false"], :is(.menu-food, .option-food) .input',
    row: '.food',
    passed: '.filled .num',
    // While a later option is shown, its nonzero index ends the expression, so no food is added.
    // `addItem` would put one among the meal's own foods, which that tab doesn't show.
    goOn: () => shownOption(menu, meal) || addItem(menu, meal),
  })
  return (event: KeyboardEvent): void => {
    // A new food is missing from `meal.items` until it has a name.
    const isUnnamed = itemsOf(menu, meal) !== meal.items
    // `itemsOf` returns `meal.items` itself unless it appends the unnamed food, so comparing the
    // references is enough. An Enter that another handler has already prevented goes to `go` and
    // doesn't end the meal.
    if (event.key === 'Enter' && isUnnamed && !event.defaultPrevented) {
      event.preventDefault()
      endMeal(menu, meal)
    } else {
      go(event)
    }
  }
}

const mealKinds = [['', 'סוג ארוחה…'], ...Object.entries(MEAL_KINDS)] as [string, string][]
/**
 * This list feeds both the select in `about` and the lookup in `dayLabel`, so the kind for every
 * day needs its pair here too.
 */
const dayKinds = [['any', 'כל יום'], ...Object.entries(DAY_KINDS)] as [string, string][]

/**
 * A kind that isn't in the list gets the label for every day, so callers always have a text to
 * show.
 */
const dayLabel = (meal: Meal) => dayKinds.find(([kind]) => kind === dayKindOf(meal))?.[1] ?? 'כל יום'

/** Returns the emoji at the start of a label such as "😴 יום מנוחה". */
const emojiOf = (label: string) => label.split(' ')[0]!

/**
 * Whether the line is open is held in `menu.open` and handed to the fold, so other parts of the
 * editor can open or close a meal through the same state. A closed line shows the gist, an open
 * one the tools instead. The body is passed as a function, to be built when the fold asks for it.
 */
export const mealLine = (menu: EditedMenu, meal: Meal): TemplateResult => {
  // True as well when only the meal's own fields are marked open, because `isOpen` compares the
  // key with both `open.meal` and `open.fields`.
  const opened = isOpen(menu, meal)
  return fold({
    id: idOf(meal),
    level: 3,
    icon: mealKindIcon(mealKind(meal)),
    title: meal.meal || 'ארוחה',
    summary: opened ? nothing : gist(meal),
    held: { isOpen: opened, toggle: () => toggleMealCollapse(menu, meal) },
    tools: opened ? tools(menu, meal) : nothing,
    body: () => mealBody(menu, meal),
  })
}

/**
 * The names are those of the meal's own foods, without later options, while the figures come from
 * `mealAverage`. They are rounded only for display: 412.6 calories appear as 413. A meal for every
 * day gets no emoji, since its label doesn't begin with one.
 */
const gist = (meal: Meal) => html`
  <span class="meal-gist">
    <span class="clip only-desk">${meal.items.map(({ food }) => food).join(', ')}</span>
    ${inPieces([
      html`${dayKindOf(meal) === 'any' ? nothing : html`<span title=${dayLabel(meal)}>${emojiOf(dayLabel(meal))}</span> `}<b class="num">${number(Math.round(mealAverage(meal, 'calories')))}</b> קל׳`,
      `${Math.round(mealAverage(meal, 'protein'))}ח`,
    ])}
  </span>`

/**
 * Without permission to edit, the day label is plain text. Otherwise it becomes the button that
 * opens the meal's own fields, and its `aria-expanded` uses the same comparison by key as
 * `mealBody`, so the two must change together.
 */
function tools(menu: EditedMenu, meal: Meal): TemplateResult {
  if (!menu.page.mayEdit()) return html`<small class="quiet">${dayLabel(meal)}</small>`
  const hint = 'שם, סוג הארוחה וסוג היום'
  return html`
    <button
      class="button bare" title=${hint} aria-label=${`${dayLabel(meal)} — ${hint}`}
      aria-expanded=${menu.open.fields === keyOf(meal)} @click=${() => toggleFields(menu, meal)}
    >${dayShort(meal)} ${editIcon}</button>
    ${menuButton(['עוד לארוחה', meal.meal].filter(Boolean).join(': '), () => mealTools(menu, meal))}`
}

/** On a phone only the emoji is shown, to leave room for the meal's name. */
const dayShort = (meal: Meal) =>
  dayKindOf(meal) === 'any'
    ? dayLabel(meal)
    : html`<span class="only-desk">${dayLabel(meal)}</span><span class="only-phone">${emojiOf(dayLabel(meal))}</span>`

/**
 * Merging takes in the next meal, so the last meal of the plan doesn't offer it. That check
 * compares objects, and meals are replaced on every change, so `meal` has to come from the current
 * plan. Splitting is offered only if there are later options.
 */
const mealTools = (menu: EditedMenu, meal: Meal): MenuItem[] => [
  ...(meal === menu.now.plan.at(-1)
    ? []
    : [
        {
          icon: '🔗',
          label: 'מזג כאופציה',
          hint: `מזג את הארוחה הבאה לכאן כאופציה — ${choosesOne(menu)}`,
          run: () => mergeDown(menu, meal),
        },
      ]),
  ...(meal.variants?.length
    ? [
        {
          icon: '⤴',
          label: 'פצל אופציות',
          hint: 'מפצל את האופציות בחזרה לארוחות נפרדות',
          // `split` may wait for an answer from the user. Nothing here depends on its end, so the
          // promise is dropped.
          run: () => void split(menu, meal),
        },
      ]
    : []),
  { icon: '📋', label: 'העתק ארוחה', run: () => copyMeal(menu, meal) },
  { icon: '✕', label: 'הסר ארוחה', danger: true, run: () => removeMeal(menu, meal) },
]

/**
 * Shows either the meal's own foods or one later option. `shownOption` counts the own foods as 0,
 * while `variants` starts at its first later option, hence the `- 1`: tab value 2 shows
 * `variants[1]`.
 */
function mealBody(menu: EditedMenu, meal: Meal): TemplateResult {
  const option = shownOption(menu, meal)
  // One listener on the wrapper hears Enter from all the fields inside, as the event bubbles.
  // Readers who can't edit get no listener.
  return html`
    <div class="menu-meal" @keydown=${menu.page.mayEdit() ? walk(menu, meal) : nothing}>
      ${menu.page.mayEdit() && menu.open.fields === keyOf(meal) ? about(menu, meal) : nothing}
      ${optionTabs(menu, meal)}
      ${option ? optionPart(menu, meal, option - 1) : ownFood(menu, meal)}
    </div>`
}

function ownFood(menu: EditedMenu, meal: Meal): unknown {
  const library = menu.page.library.now()
  const mayEdit = menu.page.mayEdit()
  // Includes a new food without a name, so the titles already appear above the first food while it
  // is being typed. The chips below check `meal.items` and wait until a food has its name.
  const items = itemsOf(menu, meal)
  return [
    items.length ? titles : nothing,
    repeat(items, keyOf, (item) => {
      const folded = isFoldedFood(menu, item)
      // An open food also depends on the rest of the meal, which determines the alternatives on offer. A closed one may
      // still have the focus in its amount, and shows only after that whether the amount is unclear.
      const typed = folded ? menu.open.amount?.item === keyOf(item) : menu.open.amount
      // The row is rendered again only when an entry of this list changes, compared by identity;
      // this works because records are replaced, never mutated. A folded food has `true` in place
      // of the meal, so an edit to another food leaves it alone. `menu` itself is one lasting
      // object and can't signal a change, so anything more that the row reads from it needs its
      // own entry.
      return guard([item, folded, mayEdit, folded || meal, typed, library], () => itemRow(menu, meal, item))
    }),
    mayEdit
      ? html`
        <div class="row wrap meal-end">
          <button class="button main add-food" @click=${press(() => addItem(menu, meal))}>+ הוסף מזון</button>
          ${meal.items.length ? guard([meal, library, menu.open.role, menu.now.avoid], () => chipRows(menu, meal)) : nothing}
        </div>`
      : nothing,
  ]
}

/**
 * Column headings for the eye only: `aria-hidden` keeps screen readers from announcing them as a
 * food.
 */
const titles = html`
  <div class="menu-food titles" aria-hidden="true">
    <span>מזון</span><span>כמות</span><span>קל׳</span><span>חלבון</span><span>פחמימה</span><span>שומן</span>
  </div>`

/** The meal's own fields: the name that the trainee sees, the kind of meal, and the kind of day it is for. */
const about = (menu: EditedMenu, meal: Meal) => html`
  <div class="grid">
    <div class="field">
      <span class="label" aria-hidden="true">שם</span>
      <input
        class="input meal-name" placeholder="שם ארוחה" aria-label="שם ארוחה" autocomplete="off" enterkeyhint="next"
        .value=${live(meal.meal)}
        @input=${({ currentTarget }: Event) => {
          const { value } = currentTarget as HTMLInputElement
          changeMeal(menu, meal, (now) => ({ ...now, meal: value }))
        }}
      >
    </div>
    <div title="סוג הארוחה — לפיו מתבצע איחוד האופציות, כדי שבוקר לא יתמזג עם צהריים">
      ${selectField({
        label: 'סוג הארוחה',
        value: mealKind(meal),
        choices: mealKinds,
        change: (kind) => changeMeal(menu, meal, (now) => ({ ...now, meal_type: kind })),
      })}
    </div>
    <div title=${`סוג יום — נקבע איזה יום הארוחה מוצגת${menu.page.isOwn ? '' : ' למתאמן'}`}>
      ${selectField({
        label: 'סוג יום',
        value: dayKindOf(meal),
        choices: dayKinds,
        // This can show or hide the day targets above, so keep the meal's position on the screen.
        change: (kind) =>
          keepPosition(`#${idOf(meal)}`, () => changeMeal(menu, meal, (now) => ({ ...now, day_type: kind }))),
      })}
    </div>
  </div>`
