/** The AI builder for the menu on a trainee's card. */
import type { TemplateResult } from 'lit-html'
import { nameOf } from '../../../../domain/address.ts'
import { PDF_OR_IMAGES } from '../../../shared/ai/plan-files.ts'
import { isUnsent } from '../../../shared/ai/request-box.ts'
import type { Charge } from '../../../shared/credits/wallet.ts'
import { wholeFoods } from '../../../shared/libraries/foods.ts'
import type { BuiltMenu } from '../../../shared/menu-builder/answer.ts'
import { menuBuilder } from '../../../shared/menu-builder/box.ts'
import {
  type Delivered,
  generateNutritionWithAI,
  type MenuEnded,
  menuBuild,
  newMenuRequest,
} from '../../../shared/menu-builder/build.ts'
import { placeBuiltMenu, readMenu } from '../../../shared/menu-editor/menu.ts'
import { saveNutrition } from '../../../shared/menu-editor/saving.ts'
import { recordOf } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import { showBuildMessage } from '../../build-message.ts'
import { type Card, openCardOf, watchEditor } from '../../card.ts'
import { mayEdit, requireEdit } from '../../edit-rights.ts'
import { payWhenStored } from '../../unsaved-charges.ts'
import { menuOf, newMenuOf, writerOf } from './menu.ts'

export const menuRequestOf = recordOf((_card: Card) => newMenuRequest())

watchEditor((card) => isUnsent(menuRequestOf(card)))

export const menuBuilderOn = (card: Card): TemplateResult =>
  menuBuilder({
    menu: menuOf(card),
    request: menuRequestOf(card),
    build: menuBuild(card.email),
    attach: { label: '📎 צרף תפריט / תמונות (עד 5)', wanted: PDF_OR_IMAGES },
    run: () => buildMenuFor(card),
  })

/** Whether a new menu may replace the current one, which must have loaded. */
export const mayTakeMenu = (card: Card): boolean => mayEdit() && menuOf(card).isRead

/** Returns null if there is no new menu. The coach has then been told why. */
export async function buildMenuFor(card: Card): Promise<MenuEnded> {
  if (!requireEdit() || !mayTakeMenu(card)) return null
  return generateNutritionWithAI({
    request: menuRequestOf(card),
    build: menuBuild(card.email),
    menu: menuOf(card),
    foods: () => wholeFoods(writerOf(card)),
    deliver: (built, charge) => handOver(card, built, charge),
    tell: (text, kind) => showBuildMessage(card, menuRequestOf, text, kind),
  })
}

/** Puts the menu on the trainee's card, even if that was reopened. If it is closed, the menu is saved without it. */
async function handOver(card: Card, built: BuiltMenu, charge?: Charge): Promise<Delivered> {
  const open = openCardOf(card)
  if (open) await readMenu(menuOf(open)) // the card may have just been reopened
  const shown = open?.isOpen() && menuOf(open).isRead ? open : null
  const menu = shown ? menuOf(shown) : newMenuOf(card)
  await readMenu(menu)
  payWhenStored(shown ?? card, 'menu', charge)
  placeBuiltMenu(menu, built)
  const isSaved = menu.isRead && (await saveNutrition(menu, true))
  if (shown) return { how: isSaved ? 'saved' : 'waits', menu }
  if (!isSaved) throw new Error('התפריט נבנה, אבל לא נשמר')
  toast(`התפריט של ${nameOf(card.trainee)} נבנה ונשמר ✓`, 'ok', { seconds: 6 })
  return { how: 'saved', menu: null }
}
