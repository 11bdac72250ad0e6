/** Lists the foods that the coach allows instead of an item, in the amount with the same calories. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { offersFor } from '../../../../domain/nutrition/alternatives.ts'
import { foodLibrary, withFoods } from '../../../shared/libraries/foods.ts'
import type { Today } from '../../state.ts'
import { writer } from './libraries.ts'
import { clearAlt, selectAlt } from './menu-day.ts'
import type { Tile } from './tiles.ts'

const offers = ({ items }: Tile, index: number) => offersFor(items, index, foodLibrary(writer).foods)

/** Whether there is an alternative to choose. Some have names that no list knows. True until the foods have loaded. */
export function hasAlternatives(tile: Tile, index: number): boolean {
  if (!tile.items[index]?.item.alternatives?.length) return false
  withFoods(writer, () => nothing) // begins to load them
  return !foodLibrary(writer).isLoaded || offers(tile, index).length > 0
}

export const alternativesPanel = (today: Today, tile: Tile, index: number): unknown =>
  withFoods(writer, () => choices(today, tile, index))

function choices(today: Today, tile: Tile, index: number): TemplateResult {
  const { swap } = tile.items[index]!
  return html`
    <div class="alternatives">
      <p class="quiet"><small>בחר חלופה — הקלוריות והערכים יתעדכנו לפי המוצר:</small></p>
      ${offers(tile, index).map((offer) => {
        const { name, amount, calories, protein } = offer
        const isChosen = swap?.name === name
        return html`
          <button type="button" class="item pick" aria-pressed=${isChosen} @click=${() => selectAlt(today, tile, index, offer)}>
            <span class="grow">${name}${isChosen ? ' ✓' : ''}</span>
            <small><bdi>${amount}</bdi> · ${calories} קק"ל · <bdi>P${Math.round(protein)}g</bdi></small>
          </button>`
      })}
      ${
        swap
          ? html`<button type="button" class="button small" @click=${() => clearAlt(today, tile, index)}>↩ חזור למקורי</button>`
          : nothing
      }
    </div>`
}
