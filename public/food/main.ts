/** The food library: what 100 grams of anything hold, by shelf or by name. */
import { html, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import {
  foodsOn,
  type LibraryFood,
  libraryFoods,
  SHELVES,
  type Shelf,
} from '../../domain/nutrition/food-shelves.ts'
import { made, reading } from '../session/reading.ts'
import { readFoodFile } from '../shared/libraries.ts'
import { IN_SIGHT, openLibrary, packaged } from '../shared/library-page/page.ts'
import { changed } from '../ui/draw.ts'
import { searchField } from '../ui/field.ts'
import { inTwoSteps } from '../ui/in-two-steps.ts'
import { empty, loadFailed } from '../ui/loading.ts'
import { choice } from '../ui/tabs.ts'
import { openFood } from './card.ts'
import './food.css'

const browsing = { shelf: null as Shelf | null, search: '' }

const library = reading(async (_: typeof browsing) => made(await packaged(readFoodFile()), libraryFoods))

/** More are not looked through: a longer word finds them. */
const MOST = 200

function content(): unknown {
  if (library.failure(browsing))
    return loadFailed(() => library.load(browsing), 'שגיאה בטעינת מאגר המזון', 'נסה לרענן את הדף')
  const foods = library.of(browsing) ?? []
  const found = foodsOn(foods, browsing.shelf, browsing.search)
  return html`
    <div class="finder">
      ${searchField({
        label: 'חיפוש מאכל',
        placeholder: 'חיפוש מאכל בעברית או אנגלית...',
        value: browsing.search,
        input: (search) => browse({ search }),
      })}
      ${choice<Shelf | null>({
        label: 'קטגוריה',
        unseen: true,
        chosen: browsing.shelf,
        choices: [[null, '🍽️ הכל'], ...shelvesOf(foods).map((shelf) => [shelf, labelOf(shelf)] as const)],
        choose: (shelf) => browse({ shelf }),
      })}
    </div>
    <p class="quiet" role="status">מוצגים <b>${found.length}</b> מתוך ${foods.length} מוצרים</p>
    ${found.length ? grid(found) : empty({ icon: '🔍', text: 'לא נמצאו מאכלים' })}`
}

function browse(change: Partial<typeof browsing>): void {
  Object.assign(browsing, change)
  changed()
}

const shelvesOf = (foods: readonly LibraryFood[]): Shelf[] => {
  const held = new Set(foods.map(({ shelf }) => shelf))
  return (Object.keys(SHELVES) as Shelf[]).filter((shelf) => held.has(shelf))
}

const labelOf = (shelf: Shelf): string => `${SHELVES[shelf]} ${shelf}`

const grid = (found: readonly LibraryFood[]): TemplateResult => html`
  <ul class="found">${inTwoSteps((isWhole) => repeat(found.slice(0, isWhole ? MOST : IN_SIGHT), ({ id }) => id, tile))}</ul>
  ${
    found.length > MOST
      ? html`<p class="quiet">מוצגים ${MOST} תוצאות ראשונות — צמצם את החיפוש לתוצאות מדויקות יותר</p>`
      : ''
  }`

const tile = (food: LibraryFood): TemplateResult => html`
  <li>
    <button type="button" class="card food-tile" @click=${() => openFood(food, labelOf(food.shelf))}>
      <small class="quiet">${labelOf(food.shelf)}</small>
      <b class="name">${food.name || food.english}</b>
      <span class="energy"><b class="num">${Math.round(food.calories)}</b> קק"ל</span>
      <small class="quiet">
        חלבון <bdi>${food.protein}g</bdi> · פחמימה <bdi>${food.carbs}g</bdi> · שומן <bdi>${food.fat}g</bdi>${
          food.fiber ? html` · סיבים <bdi>${food.fiber}g</bdi>` : ''
        }
      </small>
    </button>
  </li>`

void openLibrary({
  name: 'מזון',
  subtitle: '1,389 מוצרים — ערכים לכל 100 גרם',
  content,
  load: () => library.load(browsing),
  patience: 3,
})
