/** Calorie targets for each kind of day, and copying the menu's totals to the trainee's daily targets. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { number } from '../../../domain/numbers.ts'
import {
  DAY_KINDS,
  type DayKind,
  dayKindsOf,
  planSum,
  type Values,
  withDayTarget,
} from '../../../domain/nutrition/menu.ts'
import { targetsOfMenu } from '../../../domain/nutrition/targets.ts'
import { changed } from '../../ui/draw.ts'
import { numberField } from '../../ui/field.ts'
import { fold, inPieces } from '../../ui/fold.ts'
import { toast } from '../../ui/toast.ts'
import { waitForLibrary } from '../libraries/late.ts'
import { mayStoreTarget } from '../profile/target-question.ts'
import { changeMenu, type EditedMenu, targetColumns } from './menu.ts'

interface Day {
  kind: DayKind
  label: string
  calories: number
  target: number | null
  /** Difference between the two. 0 without a target. */
  gap: number
}

/** Returns the same kinds of day that the trainee sees. */
const daysOf = ({ now, page }: EditedMenu): Day[] =>
  dayKindsOf(now.plan, page.targets().goal).map((kind) => {
    const calories = planSum(now.plan, 'calories', kind)
    const target = now.day_targets?.[kind] ?? null
    return { kind, label: DAY_KINDS[kind], calories, target, gap: target ? Math.abs(target - calories) : 0 }
  })

/** Whether the gap is large enough to be highlighted. */
const isFar = ({ gap }: Day) => gap > 100

export function dayTargetsBar(menu: EditedMenu): TemplateResult | typeof nothing {
  const days = daysOf(menu)
  if (!days.length) return nothing
  return fold({
    id: 'menu-days',
    level: 3,
    icon: '🎯',
    title: 'יעד קלוריות לכל סוג יום',
    summary: inPieces(days.map(inShort)),
    body: () => html`
      <small class="quiet">🎯 יעד קלוריות לכל סוג יום — לא חובה. ריק = ${menu.page.isOwn ? 'אתה' : 'המתאמן'} רואה את סכום הארוחות.</small>
      <div class="grid">${days.map((day) => dayField(menu, day))}</div>`,
  })
}

function inShort(day: Day): TemplateResult {
  const [emoji, ...words] = day.label.split(' ')
  return html`
    <span class="menu-day">
      ${emoji} <span class="only-desk">${words.join(' ')}</span>
      <b class=${`num ${isFar(day) ? 'tone warn' : ''}`}>${number(day.calories)}</b>${day.target ? html`<span class="only-desk"> / ${number(day.target)}</span>` : nothing}
    </span>`
}

/** In kcal. The server doesn't store a trainee's own menu with a larger target. */
const LARGEST = 20_000

function dayField(menu: EditedMenu, day: Day): TemplateResult {
  const { kind, label, calories, target, gap } = day
  const inMenu = target && target > LARGEST ? 'היעד גדול מדי' : `בתפריט: ${number(calories)} קק"ל`
  return numberField({
    label,
    whole: true,
    value: target,
    placeholder: number(calories),
    disabled: !menu.page.savesItself(), // a deputy's proposal holds only the meals
    hint: isFar(day) ? html`<span class="tone warn">${inMenu} · פער ${number(gap)}</span>` : inMenu,
    // Not at each key: "164" may be the beginning of "1642".
    async change(typed) {
      if (typed === target) return
      if (!(await mayStoreTarget({ calories: typed, last: target ?? calories }))) return changed()
      changeMenu(menu, (now) => ({
        ...now,
        day_targets: withDayTarget(now.day_targets, kind, `${typed ?? ''}`),
      }))
    },
  })
}

/**
 * Returns the targets to store with a menu. None if the menu is empty, or if the user doesn't want a target that nobody
 * would eat.
 */
export async function targetsToStore({ page }: EditedMenu, targets: Values) {
  const { calories, protein } = targets
  const isWanted =
    (calories || protein) &&
    (await mayStoreTarget({ calories, last: page.targets().calories, name: page.name }))
  return isWanted ? targetColumns(targets) : undefined
}

export async function syncMenuToClientTargets(menu: EditedMenu): Promise<void> {
  const { now, page } = menu
  if (!page.requireChange()) return
  await waitForLibrary(page.library)
  const targets = await targetsToStore(menu, targetsOfMenu(now))
  if (!targets) return
  const why = await page.setTargets(targets)
  if (why !== null) return toast(`שגיאה בעדכון היעדים: ${why}`, 'err')
  page.showTargets(targets)
  toast(`יעדי הכרטיס עודכנו לפי התפריט ✓ (${targets.target_calories} קל׳)`)
}
