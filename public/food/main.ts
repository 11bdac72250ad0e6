/** The food library: shows the values of 100 grams, found by shelf or by name. */
import { html, type TemplateResult } from 'lit-html'
import {
  foodsOn,
  type LibraryFood,
  libraryFoods,
  SHELVES,
  type Shelf,
} from '../../domain/nutrition/food-shelves.ts'
import { mapAnswer, reading } from '../rows/reading.ts'
import { orReloadPage, readFoodFile } from '../shared/libraries/files.ts'
import { openLibrary, shownCount } from '../shared/library-page/page.ts'
import { update } from '../ui/draw.ts'
import { bindInput, searchField } from '../ui/field.ts'
import { eachRow } from '../ui/list-row.ts'
import { empty, loadFailed, skeleton } from '../ui/loading.ts'
import { choice } from '../ui/tabs.ts'
import { openFood } from './card.ts'
import type { FirstFoods } from './first-foods.ts'
import './food.css'

const browsing = { shelf: null as Shelf | null, search: '' }

/**
 * Ignores the filters it is given: the table is read whole, and `foods` searches it on each draw.
 */
const library = reading(async (_: typeof browsing) =>
  mapAnswer(await orReloadPage(readFoodFile()), libraryFoods),
)

/** Foods shown at most. A longer search text finds the others. */
const MOST = 200

/**
 * Read once, at the start. The page must contain this element, or the module stops here and shows
 * nothing.
 */
const first: FirstFoods = JSON.parse(document.getElementById('first-foods')!.textContent!)

function content(): unknown {
  // A failed load replaces the first foods as well, since without the table nothing could be
  // searched.
  if (library.failure(browsing))
    return loadFailed(() => library.load(browsing), 'שגיאה בטעינת מאגר המזון', 'נסה לרענן את הדף')
  // The shelves come from the first foods and not from the table, so the choice is complete from
  // the first draw and doesn't change when the table arrives.
  return html`
    <div class="stack finder">
      ${searchField({
        label: 'חיפוש מאכל',
        placeholder: 'חיפוש מאכל בעברית או אנגלית...',
        ...bindInput(browsing, 'search', browse),
      })}
      ${choice<Shelf | null>({
        label: 'קטגוריה',
        unseen: true,
        chosen: browsing.shelf,
        choices: [[null, '🍽️ הכל'], ...first.shelves.map((shelf) => [shelf, labelOf(shelf)] as const)],
        choose: (shelf) => browse({ shelf }),
      })}
    </div>
    ${foods()}`
}

/** Until the whole table has loaded, only the first foods can be shown, and nothing can be searched. */
function foods(): unknown {
  const { shelf, search } = browsing
  const all = library.of(browsing)
  if (all) return results(foodsOn(all, shelf, search))
  // A search of spaces only counts as none. With a shelf or a real search, the first foods would
  // be a wrong answer, so a placeholder is drawn until the table is there.
  return shelf || search.trim() ? skeleton(6) : results(first.foods, first.count)
}

/**
 * `count` is separate because the first foods are only a part: with 40 of 1,389 foods at hand, the
 * page still gives 1,389 as the number found. For results from the table it is the length of the
 * list.
 */
const results = (found: readonly LibraryFood[], count = found.length): TemplateResult => html`
  ${shownCount(count, first.count, 'מוצרים')}
  ${count ? grid(found, count) : empty({ icon: '🔍', text: 'לא נמצאו מאכלים' })}`

const browse = (change: Partial<typeof browsing>): void => update(browsing, change)

const labelOf = (shelf: Shelf): string => `${SHELVES[shelf]} ${shelf}`

/**
 * Limits what is drawn, not what is counted. A search that finds 201 foods draws 200 and adds the
 * note; one that finds 200 has no note.
 */
const grid = (found: readonly LibraryFood[], count: number): TemplateResult => html`
  <ul class="found">${eachRow(found.slice(0, MOST), tile)}</ul>
  ${
    count > MOST
      ? html`<p class="quiet">מוצגים ${MOST} תוצאות ראשונות — צמצם את החיפוש לתוצאות מדויקות יותר</p>`
      : ''
  }`

/**
 * The values are those of the table, with only the calories rounded. Fiber is left out when it is
 * 0 or unknown.
 */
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
  // A failure isn't lost by not waiting: `content` asks the reading for it.
  load: async () => void library.load(browsing), // don't wait: the first foods are shown already
  patience: 3,
})
