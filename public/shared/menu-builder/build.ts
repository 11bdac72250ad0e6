/** A menu built by the AI: from the press of the button to the trainee it was asked for, and what is told of it. */
import { MENU_COST } from '../../../domain/credits.ts'
import type { Foods } from '../../../domain/nutrition/foods.ts'
import type { Meal } from '../../../domain/nutrition/menu.ts'
import { toast } from '../../ui/toast.ts'
import type { Build } from '../ai/builds.ts'
import { type AiRequestBox, buildFrom, emptyBox, type Told } from '../ai/request-box.ts'
import type { Charge } from '../credits/wallet.ts'
import { nutriGoalForBuild } from '../menu-editor/goal.ts'
import { type EditedMenu, isUnsaved } from '../menu-editor/menu.ts'
import { syncMenuToClientTargets } from '../menu-editor/targets.ts'
import type { BuiltMenu } from './answer.ts'

/** What is asked for, on one opening of a trainee's card. */
export interface MenuRequest extends AiRequestBox {
  /** Whole meals to choose from, too. */
  wantVariants: boolean
}

export const newMenuRequest = (): MenuRequest => ({ ...emptyBox(), wantVariants: true })

export const menuBuild = (email: string): Build => ({
  email,
  kind: 'menu',
  cost: { amount: MENU_COST, label: 'תפריט תזונה', kind: 'nutrition', name: 'התפריט' },
})

export type Delivered =
  /** It is stored. Where the trainee's card is open, it stands in `menu`. */
  | { how: 'saved'; menu: EditedMenu | null }
  /** It stands there and waits for "שמור תפריט". */
  | { how: 'waits'; menu: EditedMenu }

/** What the page says at the press: a moment later another trainee may be open there. */
interface AskedMenu {
  request: MenuRequest
  build: Build
  /** The trainee's menu, beside which it is asked for. */
  menu: EditedMenu
  weight: number | null
  /** All foods, once they are read. */
  foods(): Promise<Foods>
  /**
   * Puts the menu in the place of the trainee's own, or throws why it is lost: then it is paid back. `charge`
   * goes with it when it is stored.
   */
  deliver(plan: Meal[], charge?: Charge): Promise<Delivered>
  /** Says how it went to whoever asked, on whatever screen that is by then. */
  tell(text: string, kind: Told['kind']): void
}

/** How it ended. Null: there is no new menu, and whoever asked knows why. */
export type MenuEnded = Delivered['how'] | null

export async function generateNutritionWithAI(asked: AskedMenu): Promise<MenuEnded> {
  const { build, menu, weight, foods, deliver, tell } = asked
  const { text, files, wantVariants } = asked.request
  const request = text.trim()
  if (!request) {
    tell('יש לתאר את המטרה קודם', 'err')
    return null
  }
  const { goal, ...targets } = menu.page.targets()
  const question = { request, files, wantVariants, targets, weight, goal: nutriGoalForBuild(menu) || goal }
  const built = await buildFrom(asked.request, build, async (say, charge) => {
    const { buildMenu } = await import('./answer.ts').catch(() => {
      throw new Error('בניית התפריט לא התחילה — רענן את הדף')
    })
    const answer = await buildMenu(question, await foods(), say)
    return { answer, delivered: await deliver(answer.plan, charge) }
  })
  if (!built) return null
  if (built.error !== null) {
    tell(built.error, 'err')
    return null
  }
  const { answer, delivered } = built.result
  if (delivered.menu) await tellDone(answer, delivered.how, delivered.menu, tell)
  return delivered.how
}

async function tellDone(
  { summary, isOff }: BuiltMenu,
  how: Delivered['how'],
  menu: EditedMenu,
  tell: AskedMenu['tell'],
): Promise<void> {
  if (how === 'waits') {
    // Somebody saved another one meanwhile, and that was kept.
    if (!isUnsaved(menu)) return tell('נשאר התפריט השמור', 'warn')
    return tell(`${summary} — עוד לא נשמר: לחץ "שמור תפריט"`, 'warn')
  }
  tell(summary, isOff ? 'warn' : 'ok')
  if (await syncMenuToClientTargets(menu, true)) toast('התפריט והיעדים נשמרו ✓')
  else toast('התפריט נשמר, אבל היעדים בכרטיס לא עודכנו', 'err')
}
