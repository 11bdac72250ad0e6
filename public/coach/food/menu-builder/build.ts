/** A menu built by the AI: from the press of the button to the trainee it was asked for, and what he is told of it. */

import { type Build, runBuild } from '../../../shared/ai/builds.ts'
import { type AiRequestBox, emptyBox, type Told, tellIn } from '../../../shared/ai/request-box.ts'
import { nutriGoalForBuild } from '../../../shared/menu-editor/goal.ts'
import { isUnsaved } from '../../../shared/menu-editor/menu.ts'
import { syncMenuToClientTargets } from '../../../shared/menu-editor/targets.ts'
import { recordOf } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import { tellAbout } from '../../ai-told.ts'
import type { Card } from '../../card.ts'
import { requireEdit } from '../../edit-rights.ts'
import { ensureLibs } from '../../libraries.ts'
import { nameOf } from '../../state.ts'
import { formOf } from '../../trainee/profile/form.ts'
import { foodLibrary } from '../foods/library.ts'
import { type HandedOver, handOver, mayTakeMenu, menuOf } from '../menu/menu.ts'
import type { AskedMenu, BuiltMenu } from './answer.ts'

/**
 * Adds one field to the shared request box. Full alternatives for each meal are wanted until the
 * coach unticks them.
 */
export const menuRequestOf = recordOf((_card: Card): AiRequestBox & { wantVariants: boolean } => ({
  ...emptyBox(),
  wantVariants: true,
}))

export const menuBuild = ({ email }: Card): Build => ({
  email,
  kind: 'menu',
  cost: { amount: 150, label: 'תפריט תזונה', kind: 'nutrition', name: 'התפריט' },
})

/** How it ended. Null: there is no new menu, and he knows why. */
export type MenuEnded = Exclude<HandedOver['how'], 'lost'> | null

/**
 * Goes from checks to a snapshot of the request, then builds, hands the menu over and reports.
 * Null covers a refused start, an empty request and a failed build; otherwise the result says how
 * the hand-over ended.
 */
export async function generateNutritionWithAI(card: Card): Promise<MenuEnded> {
  if (!requireEdit() || !mayTakeMenu(card)) return null
  const box = menuRequestOf(card)
  if (!box.text.trim()) {
    tellIn(box, 'יש לתאר את המטרה קודם', 'err')
    return null
  }
  // Taken before the first await, so that typing during the build doesn't change the text, targets
  // or weight it was asked with.
  const asked = askedOn(card)
  const built = await runBuild(menuBuild(card), async (say) => {
    // The builder is loaded only when needed. If its import fails, the error is replaced by one
    // that tells the coach to reload the page.
    const { buildMenu } = await import('./answer.ts').catch(() => {
      throw new Error('קובץ בניית התפריט לא נטען — רענן את הדף')
    })
    await ensureLibs()
    const menu = await buildMenu(asked, foodLibrary().foods, say)
    const handed = await handOver(card, menu.plan)
    // Throwing here turns a lost menu into a failed build, and narrows the type so that the code
    // below has only the other endings to handle.
    if (handed.how === 'lost') throw new Error('התפריט נבנה, אבל לא נשמר')
    return { menu, handed }
  })
  // No result at all ends quietly, while a result with an error is told in the request box.
  if (!built) return null
  if (built.error !== null) {
    tell(card, built.error, 'err')
    return null
  }
  await tellDone(card, built.result)
  return built.result.handed.how
}

/** As the card says it now, typed or saved: a moment later another one may be open. */
function askedOn(card: Card): AskedMenu {
  // The goal is split off because it is sent separately from the numeric targets. The one from the
  // goal switch wins, and the page's own goal is used if that is empty.
  const { text, files, wantVariants } = menuRequestOf(card)
  const menu = menuOf(card)
  const { goal, ...targets } = menu.page.targets()
  return {
    request: text.trim(),
    files,
    wantVariants,
    targets,
    weight: formOf(card).typed.current_weight,
    goal: nutriGoalForBuild(menu) || goal,
  }
}

async function tellDone(
  card: Card,
  { menu, handed }: { menu: BuiltMenu; handed: Exclude<HandedOver, { how: 'lost' }> },
): Promise<void> {
  // Without a menu in the hand-over there are no targets to sync here, so a toast that names the
  // trainee is all that follows.
  if (!handed.menu) return toast(`התפריט של ${nameOf(card.trainee)} נבנה ונשמר ✓`, 'ok', { seconds: 6 })
  if (handed.how === 'waits') {
    // Somebody saved another one meanwhile, and he chose to keep that.
    if (!isUnsaved(handed.menu)) return tell(card, 'נשאר התפריט השמור', 'warn')
    // Returns before the sync, so the targets on the card don't follow a menu that is still
    // unsaved.
    return tell(card, `${menu.summary} — עוד לא נשמר: לחץ "שמור תפריט"`, 'warn')
  }
  tell(card, menu.summary, menu.isOff ? 'warn' : 'ok')
  // By now the menu is stored, so a failed sync is reported as a problem with the targets alone.
  if (await syncMenuToClientTargets(handed.menu, true)) toast('התפריט והיעדים נשמרו ✓')
  else toast('התפריט נשמר, אבל היעדים בכרטיס לא עודכנו', 'err')
}

const tell = (card: Card, text: string, kind: Told['kind']): void =>
  tellAbout(card, menuRequestOf, text, kind)
