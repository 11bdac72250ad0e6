/** The console's food library, with values per 100 grams. Trainees search it. */
import { html } from 'lit-html'
import type { Tables } from '../../../backend/client/client.ts'
import { number } from '../../../domain/numbers.ts'
import { FI_CATS, FI_ICONS, foodsFrom, foodsPrompt } from '../../../domain/nutrition/food-catalogue.ts'
import { valuesOf } from '../../../domain/nutrition/menu.ts'
import { bindChange, bindInput, numberField, selectField } from '../../ui/field.ts'
import { keyFigures } from '../../ui/key-figures.ts'
import { type Library, withStored } from './library.ts'
import { foodRows } from './lists.ts'
import { libraryView } from './view.ts'

type Food = Tables['food_items']['row']

/**
 * The last category doubles as the fallback for rows without a category, for new drafts and for
 * categories without an icon, so reordering `FI_CATS` changes where those rows land.
 */
const GENERAL = FI_CATS.at(-1)!
/**
 * `||` rather than `??`, so that an empty string falls back as null does.
 */
const categoryOf = ({ category }: Food): string => category || GENERAL
const iconOf = (category: string): string => FI_ICONS[category] ?? FI_ICONS[GENERAL]!

const grams = (value: number | null): string => `${number(value ?? 0)}g`
const gramsOf = (name: string, value: 'protein' | 'carbs' | 'fat') => ({
  name,
  width: '4.5rem',
  isNumber: true,
  onlyDesk: true,
  // Keeps the number and its Latin unit in left-to-right order inside the Hebrew page.
  cell: (food: Food) => html`<bdi dir="ltr">${grams(food[value])}</bdi>`,
})

/**
 * A stored 0 and null both become an empty field. That alone doesn't count as an edit, because the
 * form compares what `values` makes of the draft at opening and at saving, not the stored row. The
 * same holds for a row without a category, which opens in `GENERAL`.
 */
const draftOf = (row: Food | null) => ({
  name: row?.name ?? '',
  category: row ? categoryOf(row) : GENERAL,
  calories: row?.calories || null,
  protein: row?.protein || null,
  carbs: row?.carbs || null,
  fat: row?.fat || null,
})
type Draft = ReturnType<typeof draftOf>

const foods: Library<Food, Draft> = {
  table: 'food_items',
  rows: foodRows,
  title: '🥦 מאגר מזון',
  note: 'ערכים לכל 100 גרם. המתאמנים מחפשים מאכלים מהמאגר הזה.',
  one: 'מאכל',
  many: 'מאכלים',
  none: 'אין מאכלים בקטגוריה זו',

  groupOf: categoryOf,
  groupName: (category) => `${iconOf(category)} ${category}`,
  order: FI_CATS,
  // Filtering `FI_CATS` rather than listing the set keeps the catalogue's order and leaves out
  // empty categories. A stored category outside the catalogue gets no tab, but its rows still show
  // when no tab narrows the table.
  tabs(rows) {
    const present = new Set(rows.map(categoryOf))
    return FI_CATS.filter((category) => present.has(category))
  },

  columns: [
    { name: 'שם', cell: ({ name }) => html`<bdi>${name}</bdi>` },
    {
      name: 'קל׳',
      width: '3.5rem',
      isNumber: true,
      cell: ({ calories }) => html`<b>${number(calories ?? 0)}</b>`,
    },
    gramsOf('P', 'protein'),
    gramsOf('C', 'carbs'),
    gramsOf('F', 'fat'),
  ],
  more: ({ calories, protein, carbs, fat }) =>
    keyFigures({ value: number(calories ?? 0), label: 'קלוריות ל-100 גרם' }, [
      { value: grams(protein), label: 'חלבון' },
      { value: grams(carbs), label: 'פחמימה' },
      { value: grams(fat), label: 'שומן' },
    ]),

  named: { label: 'שם המאכל', placeholder: 'חזה עוף מבושל' },
  draft: draftOf,
  // The choices come from the stored row, not from the draft, so an unlisted category stays on
  // offer after the owner picks another. Passing `type` to the bindings makes an edit clear the
  // form's mistake too.
  fields: (draft, type, row) => html`
    ${selectField({
      label: 'קטגוריה',
      choices: withStored(FI_CATS, row?.category).map((category) => [
        category,
        category === GENERAL ? category : `${iconOf(category)} ${category}`,
      ]),
      ...bindChange(draft, 'category', type),
    })}
    <p class="quiet">ערכים לכל 100 גרם</p>
    <div class="grid" style="--min: 9.375rem">
      ${numberField({ label: 'קלוריות', grouped: true, min: 0, ...bindInput(draft, 'calories', type) })}
      ${numberField({ label: 'חלבון (g)', grouped: true, min: 0, ...bindInput(draft, 'protein', type) })}
      ${numberField({ label: 'פחמימה (g)', grouped: true, min: 0, ...bindInput(draft, 'carbs', type) })}
      ${numberField({ label: 'שומן (g)', grouped: true, min: 0, ...bindInput(draft, 'fat', type) })}
    </div>`,
  // `valuesOf` here is the menu's function, not the form's local one of the same name, which calls
  // this method.
  values: (draft) => ({ category: draft.category, ...valuesOf(draft) }),

  ai: {
    examples: 'למשל: "10 סוגי קטניות מבושלות"\nאו: "קוטג\' 5%, יוגורט יווני, לחם כוסמין"',
    prompt: foodsPrompt,
    read: foodsFrom,
    readers: 'מתאמנים מחפשים בו את מה שאכלו, ועורך התפריטים כאן מציע ממנו את מה שהוספת.',
  },
}

export const foodsView = libraryView(foods)
