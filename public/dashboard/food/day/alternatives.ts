/** Lists the foods that the coach allows instead of an item, with the values for the same weight. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { app, type Today } from '../../state.ts'
import { alternativeFood, foodItems } from './libraries.ts'
import { clearAlt, selectAlt } from './menu-day.ts'
import { altGrams, swapFor, type Tile } from './tiles.ts'

export const alternativesPanel = (today: Today, tile: Tile, index: number): unknown =>
  foodItems.view(app, 'מאגר המזון לא נטען', () => choices(today, tile, index))

function choices(today: Today, tile: Tile, index: number): TemplateResult {
  const { item, swap } = tile.items[index]!
  const foods = (item.alternatives ?? []).flatMap(({ name }) => alternativeFood(name) ?? [])
  return html`
    <div class="alternatives">
      <p class="quiet"><small>בחר חלופה — הקלוריות והערכים יתעדכנו לפי המוצר:</small></p>
      ${foods.map((food) => {
        const { calories, protein } = swapFor(item, food)
        const isChosen = swap?.name === food.name
        return html`
          <button type="button" class="item pick" aria-pressed=${isChosen} @click=${() => selectAlt(today, tile, index, food)}>
            <span class="grow">${food.name}${isChosen ? ' ✓' : ''}</span>
            <small><bdi>${altGrams(item)}g</bdi> · ${calories} קק"ל · <bdi>P${Math.round(protein)}g</bdi></small>
          </button>`
      })}
      ${
        swap
          ? html`<button type="button" class="button small" @click=${() => clearAlt(today, tile, index)}>↩ חזור למקורי</button>`
          : nothing
      }
    </div>`
}
