/** Runs an AI build of a menu: checks the request, delivers the menu to the right trainee, and reports the result. */
import type { Answer } from '../../../backend/client/client.ts'
import { missingDetails } from '../../../domain/body-facts.ts'
import { MENU_COST } from '../../../domain/credits.ts'
import { adviceOnMenu } from '../../../domain/fat-loss.ts'
import type { Foods } from '../../../domain/nutrition/foods.ts'
import { type Meal, planSums } from '../../../domain/nutrition/menu.ts'
import { targetsOfMenu } from '../../../domain/nutrition/targets.ts'
import { toast } from '../../ui/toast.ts'
import { AiRefusal } from '../ai/ask-ai.ts'
import type { Build } from '../ai/builds.ts'
import { type AiRequestBox, buildFrom, emptyBox, type StatusMessage } from '../ai/request-box.ts'
import type { Charge } from '../credits/wallet.ts'
import { adviceOnRequest, goalForBuild } from '../menu-editor/goal.ts'
import { type EditedMenu, isUnsaved, stillAvoided } from '../menu-editor/menu.ts'
import type { BuiltMenu } from './answer.ts'

/** Ends the message about a new menu until that is saved. A line of its own, because the one before may name foods. */
const WAITS = '\nעוד לא נשמר: לחץ "שמור תפריט"'

/** Returns the form's message. Once the new menu is saved, it no longer asks for that. */
export const messageOf = (
  { message, warning }: Pick<AiRequestBox, 'message' | 'warning'>,
  menu: EditedMenu,
): StatusMessage | null =>
  message?.text.endsWith(WAITS) && !isUnsaved(menu)
    ? { text: message.text.slice(0, -WAITS.length), kind: warning ? 'warn' : 'ok' }
    : message

/** The request form. Each opening of a trainee's card has its own. */
export interface MenuRequest extends AiRequestBox {
  /** Also asks for alternative meals that the trainee can choose from. */
  wantVariants: boolean
}

export const newMenuRequest = (): MenuRequest => ({ ...emptyBox(), wantVariants: true })

export const menuBuild = (email: string): Build => ({
  email,
  kind: 'menu',
  cost: { amount: MENU_COST, label: 'תפריט תזונה', kind: 'nutrition', name: 'התפריט' },
})

export type Delivered =
  /** The menu is stored. `menu` is the editor that shows it, or null if the trainee's card isn't open. */
  | { how: 'saved'; menu: EditedMenu | null }
  /** The menu is in the editor, but not stored until the user presses "שמור תפריט". */
  | { how: 'waits'; menu: EditedMenu }

/** Everything the build needs, captured at the press: by the time it ends, the page may show another trainee. */
interface AskedMenu {
  request: MenuRequest
  build: Build
  /** The editor with the trainee's current menu. */
  menu: EditedMenu
  /** Loads all foods. Without them nothing is charged: the menu would have no alternatives. */
  foods(): Promise<Answer<Foods>>
  /**
   * Replaces the trainee's menu with the new one. If it throws, the new menu is lost and the credits are refunded. Store
   * `charge` together with the menu.
   */
  deliver(built: BuiltMenu, charge?: Charge): Promise<Delivered>
  /** Shows the result to the user, whatever screen is open by then. */
  tell(text: string, kind: StatusMessage['kind']): void
}

/** Result of a build. Null: there is no new menu, and the user has been told why. */
export type MenuEnded = Delivered['how'] | null

export async function generateNutritionWithAI(asked: AskedMenu): Promise<MenuEnded> {
  const { build, menu, deliver, tell } = asked
  const { text, files, wantVariants } = asked.request
  const request = text.trim()
  if (!request) {
    tell('יש לתאר את המטרה קודם', 'err')
    return null
  }
  const { isOwn } = menu.page
  const person = menu.page.person()
  const missing = isOwn ? missingDetails(person) : ''
  if (missing) {
    tell(`כדי שהתפריט יתאים לך, מלא קודם ב"👤 הפרטים שלי": ${missing}.`, 'err')
    return null
  }
  const advice = adviceOnRequest(menu, request)
  // A coach decides for their own trainees. The advice itself already stands in the form.
  if (advice && isOwn) {
    tell('תפריט לירידה בשומן לא נבנה, ולא חויבת.', 'err')
    return null
  }
  const { goal: _, ...targets } = menu.page.targets()
  const question = {
    about: build.email,
    request,
    files,
    wantVariants,
    targets,
    person,
    current: menu.now.plan,
    avoid: menu.now.avoid,
    ...goalForBuild(menu),
  }
  const foods = asked.foods()
  const built = await buildFrom(asked.request, { ...build, needs: foods }, async (say, charge) => {
    const { buildMenu } = await import('./answer.ts').catch(() => {
      throw new Error('בניית התפריט לא התחילה — רענן את הדף')
    })
    const answer = await buildMenu(question, (await foods).data!, say)
    answer.avoid = stillAvoided(menu, answer)
    const late = adviceOnResult(menu, answer, question.current)
    if (late && isOwn) throw new AiRefusal(`${late} התפריט שנבנה הוא לירידה בשומן, ולכן הוא לא נשמר`)
    if (late && !advice) Object.assign(answer, { summary: `⚠️ ${late}\n${answer.summary}`, isOff: true })
    return { answer, delivered: await deliver(answer, charge) }
  })
  if (!built) return null
  if (built.error !== null) {
    tell(built.error, 'err')
    return null
  }
  const { answer, delivered } = built.result
  if (answer.isOff || answer.warnings.length)
    asked.request.warning = [answer.summary, ...answer.warnings].join('\n')
  if (delivered.menu) tellDone(answer, delivered.how, delivered.menu, tell)
  return delivered.how
}

/**
 * Returns what speaks against a menu that was built, or null: its calories, or the goal that the AI has read in the request.
 * Adding food to the present menu (`before`) is nothing to advise against.
 */
export function adviceOnResult(
  { page }: EditedMenu,
  {
    plan,
    dayTargets,
    understood,
    isCut,
  }: Pick<BuiltMenu, 'plan' | 'dayTargets' | 'understood'> & { isCut?: boolean },
  before: readonly Meal[],
): string | null {
  const { calories = 0 } = isCut ? understood.targets : planSums(plan)
  if (understood.kind === 'change' && calories > planSums(before).calories) return null
  return adviceOnMenu(page.person(), {
    goals: [understood.goal],
    calories: Math.min(...[calories, ...Object.values(dayTargets ?? {})].filter(Boolean)),
  })
}

function tellDone(
  { summary, isOff }: BuiltMenu,
  how: Delivered['how'],
  menu: EditedMenu,
  tell: AskedMenu['tell'],
): void {
  if (how === 'waits') {
    // Another version was saved during the build, and the user chose to keep it.
    tell(isUnsaved(menu) ? summary + WAITS : 'נשאר התפריט השמור', 'warn')
    return
  }
  tell(summary, isOff ? 'warn' : 'ok')
  const { calories } = targetsOfMenu(menu.now)
  const areSet = menu.page.targets().calories === calories
  toast(areSet ? 'התפריט והיעדים נשמרו ✓' : 'התפריט נשמר ✓ היעדים בכרטיס לא השתנו')
}
