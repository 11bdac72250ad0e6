/** Names what the trainee doesn't eat, and where the menu has it all the same. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { unknownWords } from '../../../domain/nutrition/avoided-foods.ts'
import { avoidedInMenu, UNKNOWN } from '../../../domain/nutrition/menu-avoided.ts'
import { ask } from '../../ui/ask.ts'
import { press } from '../../ui/button.ts'
import { closeIcon } from '../../ui/icons.ts'
import { changeMenu, type EditedMenu, foodsOf, isOpen } from './menu.ts'

export function avoidedFoods(menu: EditedMenu): TemplateResult | typeof nothing {
  const { plan, avoid } = menu.now
  if (!avoid.length) return nothing
  const { surely, maybe } = avoidedInMenu(plan, avoid)
  // Removing such foods may have emptied them. The open one is still being written.
  const empty = plan.filter((meal) => !meal.items.length && !isOpen(menu, meal)).map(({ meal }) => meal)
  const foods = foodsOf(menu)
  const unknown = foods.length ? unknownWords(avoid, foods) : []
  return html`
    <div class="stack menu-avoided">
      <div class="row wrap">
        <span class="quiet">🚫 מחוץ לתפריט:</span>
        ${avoid.map((word) => chip(menu, word))}
      </div>
      ${unknown.length ? html`<p class="tone warn">${UNKNOWN}: ${unknown.join(', ')}</p>` : nothing}
      ${surely.size ? html`<p class="tone warn">⚠️ יש בתפריט: ${foodsIn(surely)}</p>` : nothing}
      ${empty.length ? html`<p class="tone warn">⚠️ ארוחות ריקות: ${empty.join(', ')}</p>` : nothing}
      ${maybe.size ? html`<p class="tone warn">⚠️ בדוק את הרכיבים: ${foodsIn(maybe)}</p>` : nothing}
    </div>`
}

/** A line for the save bar, which may be far from the list above. */
export function avoidedInShort({ now }: EditedMenu): TemplateResult | typeof nothing {
  const { surely } = avoidedInMenu(now.plan, now.avoid)
  return surely.size
    ? html`<br><small class="tone warn">⚠️ יש בתפריט: ${[...surely.keys()].join(', ')}</small>`
    : nothing
}

/** "שקדים (ארוחת בוקר, ביניים), קשיו (ארוחת ערב)" */
const foodsIn = (found: ReadonlyMap<string, string[]>): string =>
  [...found].map(([food, meals]) => `${food} (${meals.join(', ')})`).join(', ')

const chip = (menu: EditedMenu, word: string) =>
  menu.page.mayEdit()
    ? html`<button class="chip" aria-label=${`מותר שוב: ${word}`} @click=${press(() => allow(menu, word))}>${word} ${closeIcon}</button>`
    : html`<span class="chip">${word}</span>`

async function allow(menu: EditedMenu, word: string): Promise<void> {
  const question = `להחזיר לתפריט: ${word}?\nמעכשיו ה-AI וההצעות יוכלו להכניס את זה לתפריט.`
  if (!(await ask(question, { yes: 'מותר שוב', danger: true })) || !menu.page.isOpen()) return
  changeMenu(menu, (now) => ({ ...now, avoid: now.avoid.filter((other) => other !== word) }))
}
