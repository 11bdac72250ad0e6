/** The console's recipe book. The trainees' food chat knows all recipes. */
import { html, nothing } from 'lit-html'
import type { Tables } from '../../../backend/client/client.ts'
import { number } from '../../../domain/numbers.ts'
import { RECIPE_CATEGORIES } from '../../../domain/nutrition/food-catalogue.ts'
import { sb } from '../../backend.ts'
import { reading } from '../../rows/reading.ts'
import { bindChange, bindInput, numberField, selectField, textArea } from '../../ui/field.ts'
import { keyFigures } from '../../ui/key-figures.ts'
import type { wholePage } from '../people.ts'
import { asChoices, type Library, withStored } from './library.ts'
import { libraryView } from './view.ts'

type Recipe = Tables['recipes']['row']
/**
 * The draft's number fields, which the form draws with one helper.
 */
type Figure = 'prep_time' | 'calories' | 'protein' | 'carbs' | 'fat'

/**
 * The order by name decides the order within a group. The groups themselves are sorted again by
 * `inGroups`, since this library gives no `order`.
 */
const recipeTable = reading((_: typeof wholePage) =>
  sb.from('recipes').select().order('category').order('name'),
)

const categoryOf = ({ category }: Recipe): string => category || RECIPE_CATEGORIES.at(-1)!

/**
 * A new recipe starts in the first category, but a stored one without a category opens in the
 * last, where the table also lists it. The ingredients become one line each, which `values` splits
 * again. Zeros open as empty fields.
 */
const draftOf = (row: Recipe | null) => ({
  name: row?.name ?? '',
  category: row ? categoryOf(row) : RECIPE_CATEGORIES[0]!,
  prep_time: row?.prep_time || null,
  calories: row?.calories || null,
  protein: row?.protein || null,
  carbs: row?.carbs || null,
  fat: row?.fat || null,
  ingredients: row?.ingredients?.join('\n') ?? '',
  instructions: row?.instructions ?? '',
})
type Draft = ReturnType<typeof draftOf>

/**
 * Without `tabs` and `ai`, the shared screen draws neither a row of tabs nor the AI box for
 * recipes.
 */
const recipes: Library<Recipe, Draft> = {
  table: 'recipes',
  rows: recipeTable,
  title: '🍳 ספר מתכונים',
  one: 'מתכון',
  many: 'מתכונים',
  none: 'אין מתכונים עדיין',

  groupOf: categoryOf,

  columns: [
    { name: 'מתכון', cell: ({ name }) => html`<b><bdi>${name}</bdi></b>` },
    {
      name: 'קלוריות',
      width: '6rem',
      isNumber: true,
      // Both null and 0 leave the cell empty, so a recipe without a figure doesn't claim to have
      // no calories.
      cell: ({ calories }) => (calories ? `${number(calories)} קק"ל` : nothing),
    },
  ],
  // Missing figures are treated in three ways: calories show a dash, the preparation time is left
  // out, and the macros read as 0g.
  more: ({ prep_time, calories, protein, carbs, fat, ingredients, instructions }) => html`
    ${keyFigures({ value: calories ? number(calories) : '—', unit: 'קק"ל', label: 'קלוריות' }, [
      ...(prep_time ? [{ value: prep_time, label: 'דקות' }] : []),
      { value: `${protein ?? 0}g`, label: 'חלבון' },
      { value: `${carbs ?? 0}g`, label: 'פחמימות' },
      { value: `${fat ?? 0}g`, label: 'שומן' },
    ])}
    ${ingredients?.length ? html`<ul class="ingredients">${ingredients.map((line) => html`<li>${line}</li>`)}</ul>` : nothing}
    ${instructions ? html`<p class="lines">${instructions}</p>` : nothing}`,

  named: { label: 'שם מתכון', placeholder: 'שייק חלבון ושוקולד' },
  draft: draftOf,
  fields(draft, type, row) {
    // Binds one number field to the draft under `name`, so the label and the stored column are
    // paired in a single call.
    const figure = (label: string, name: Figure) =>
      numberField({ label, whole: true, min: 0, ...bindInput(draft, name, type) })
    return html`
      ${selectField({
        label: 'קטגוריה',
        choices: asChoices(withStored(RECIPE_CATEGORIES, row?.category)),
        ...bindChange(draft, 'category', type),
      })}
      <div class="grid">
        ${figure('זמן הכנה (דקות)', 'prep_time')}${figure('קלוריות', 'calories')}
        ${figure('חלבון (g)', 'protein')}${figure('פחמימות (g)', 'carbs')}${figure('שומן (g)', 'fat')}
      </div>
      ${textArea({ label: 'מרכיבים (שורה לכל מרכיב)', rows: 5, ...bindInput(draft, 'ingredients', type) })}
      ${textArea({ label: 'הוראות הכנה', rows: 5, ...bindInput(draft, 'instructions', type) })}`
  },
  values({ category, prep_time, calories, protein, carbs, fat, ingredients, instructions }) {
    // Blank lines are dropped and the rest trimmed: "eggs", an empty line and " milk " become two
    // ingredients. If no line is left, null is stored instead of an empty list.
    const lines = ingredients
      .split('\n')
      .map((line) => line.trim())
      .filter(Boolean)
    // `whole` cuts off fractions and turns zero into null, so 12.7 is stored as 12, and 0.4 as
    // null. An untouched fraction in a stored row is not rewritten, because the form's opening
    // values went through the same step.
    return {
      category,
      prep_time: whole(prep_time),
      calories: whole(calories),
      protein: whole(protein),
      carbs: whole(carbs),
      fat: whole(fat),
      ingredients: lines.length ? lines : null,
      instructions: instructions.trim() || null,
    }
  },
}

/** An empty field is stored as unknown, not as zero. */
const whole = (value: number | null): number | null => Math.trunc(value ?? 0) || null

export const recipesView = libraryView(recipes)
