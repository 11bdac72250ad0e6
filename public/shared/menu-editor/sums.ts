/** Shows the menu's totals beside the daily targets from the trainee's card. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { number } from '../../../domain/numbers.ts'
import { dayKindsOf, onDay, planSum, VALUES } from '../../../domain/nutrition/menu.ts'
import { VALUE_LABEL } from '../../../domain/nutrition/roles.ts'
import { targetsOfDay } from '../../../domain/nutrition/targets.ts'
import { bar } from '../../ui/progress.ts'
import { type EditedMenu, storedMenus } from './menu.ts'
import { hasSavedChip } from './saving.ts'
import './sums.css'

/** If days differ, the sums are those of a training day, as on the trainee's card. */
export function menuSums(menu: EditedMenu): TemplateResult {
  const { now, page } = menu
  const targets = targetsOfDay('training', page.targets(), now)
  // The label appears only if the plan has kinds of days, and only beside the calories.
  const ofDay = dayKindsOf(now.plan, null).length ? ` ${onDay('training')}` : ''
  // The bar stops at 100 while the figures show the excess: 1,870 of 1,700 gives 110, drawn as
  // 100. Without a target, or with a target of 0, nothing is divided: the bar is full as soon as
  // the sum isn't 0.
  return html`
    <div class="menu-sums">
      ${VALUES.map((value) => {
        const name = VALUE_LABEL[value]
        const sum = planSum(now.plan, value)
        const target = targets[value]
        const filled = target ? Math.round((sum / target) * 100) : sum ? 100 : 0
        return html`
          <div>
            <p><b class="num">${number(sum)}</b>${value === 'calories' ? '' : ' ג׳'}${target ? ` / ${number(target)}` : nothing}</p>
            ${bar({ label: name, value: Math.min(100, filled) })}
            <small>${name}${value === 'calories' ? ofDay : ''}${value === 'calories' && hasSavedChip(menu) ? html`<span class="tone good" role="status">✓ נשמר</span>` : nothing}</small>
          </div>`
      })}
    </div>`
}

/** Summary in the header while the section is closed: "1,701 / 1,700 קל׳". */
export function menuGist(menu: EditedMenu): unknown {
  const { isRead, now, page } = menu
  // Until the menu is read, an empty plan doesn't mean that there is no menu, so the header stays
  // blank unless loading failed.
  if (!isRead) return storedMenus.failure(menu) ? 'לא נטען' : nothing
  if (!now.plan.length) return 'אין תפריט'
  // The same training day as in `menuSums`, so that the header agrees with the open section.
  const { calories } = targetsOfDay('training', page.targets(), now)
  return html`<b class="num">${number(planSum(now.plan, 'calories'))}</b>${calories ? ` / ${number(calories)}` : nothing} קל׳`
}
