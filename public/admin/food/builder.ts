/**
 * The AI builds a menu from the owner's request, without credits. It isn't saved before its button or the next edit.
 */
import type { TemplateResult } from 'lit-html'
import { counted } from '../../../domain/numbers.ts'
import { understoodWords } from '../../../domain/nutrition/menu-request.ts'
import type { Build } from '../../shared/ai/builds.ts'
import { buildFrom, emptyBox, isUnsent, showMessageIn } from '../../shared/ai/request-box.ts'
import { menuBuilder } from '../../shared/menu-builder/box.ts'
import { adviceOnResult } from '../../shared/menu-builder/build.ts'
import { adviceOnRequest, goalForBuild } from '../../shared/menu-editor/goal.ts'
import { placeBuiltMenu, stillAvoided } from '../../shared/menu-editor/menu.ts'
import { recordOf } from '../../ui/sections.ts'
import { watchUnsaved } from '../../ui/unsaved.ts'
import { ONE_FILE } from '../ai-file.ts'
import { deliveries } from '../trainees/built.ts'
import { type Card, openCard } from '../trainees/opening.ts'
import type { AnsweredMenu } from './answer.ts'
import { menuOf } from './menu.ts'

/**
 * Each card has its own request box, so text and files typed for one trainee don't show up on
 * another's card.
 */
const requestOf = recordOf((_card: Card) => emptyBox())

export const builtMenus = deliveries<AnsweredMenu>({
  // `put` writes into the card's menu, so readiness means that this menu has been read.
  isReady: (card) => menuOf(card).isRead,
  put: (card, built) => placeBuiltMenu(menuOf(card), built),
  boxOf: requestOf,
})

watchUnsaved({
  isUnsaved() {
    // Looks only at the card that is open now; with none open, nothing counts as unsent.
    const card = openCard()
    return !!card && isUnsent(requestOf(card))
  },
})

const PLACEHOLDER =
  'תאר את המטרה: לדוגמה "בניית מסה לגבר 3 ארוחות ביום" — הבינה תבנה תפריט מלא עם חלופות למקורות חלבון, פחמימה ושומן בכל ארוחה'

const buildOf = ({ email }: Card): Build => ({ email, kind: 'menu' })

export const menuBuilderOn = (card: Card): TemplateResult =>
  menuBuilder({
    menu: menuOf(card),
    request: requestOf(card),
    build: buildOf(card),
    placeholder: PLACEHOLDER,
    attach: { label: '📎 צרף תפריט / תמונה', wanted: ONE_FILE },
    run: () => generateNutritionWithAI(card),
  })

async function generateNutritionWithAI(card: Card): Promise<void> {
  const box = requestOf(card)
  const request = box.text.trim()
  if (!request) return showMessageIn(box, 'יש לתאר את המטרה קודם', 'err')
  const menu = menuOf(card)
  // The goal is taken out of the targets, and goalForBuild contributes its own fields to the
  // question. Being spread last, they win over a field of the same name.
  const { goal: _, ...targets } = menu.page.targets()
  // Collected before the build starts, so `current` is still the plan that was asked about if
  // menu.now.plan is replaced meanwhile. The advice on the result needs that earlier plan.
  const question = {
    about: card.email,
    request,
    files: box.files,
    person: menu.page.person(),
    targets,
    current: menu.now.plan,
    avoid: menu.now.avoid,
    ...goalForBuild(menu),
  }
  const built = await buildFrom(box, buildOf(card), async (say) => {
    say('Claude בונה תפריט...')
    // A failed import gets a message that tells the owner to refresh the page.
    const { buildMenu } = await import('./answer.ts').catch(() => {
      throw new Error('בניית התפריט לא התחילה — רענן את הדף')
    })
    await menu.page.library.load()
    // Read after load() has ended, and checked, because buildMenu needs the foods to turn the
    // answer into a menu.
    const { foods, isLoaded } = menu.page.library.now()
    if (!isLoaded) throw new Error('מאגר המזון לא נטען')
    const answer = await buildMenu(question, foods)
    // Worked out after the answer arrives, so it uses the menu as it is by then.
    return { ...answer, avoid: stillAvoided(menu, answer) }
  })
  // Without a result there is nothing to deliver or report. An error is only told, and the menu
  // stays as it was.
  if (!built) return
  if (built.error !== null) return builtMenus.tell(card, `שגיאה: ${built.error}`, 'err')
  const { plan, understood, avoided } = built.result
  // Advice about the request silences advice about the result: if the first exists, `advice` is
  // false and the message has no warning line.
  const advice = !adviceOnRequest(menu, request) && adviceOnResult(menu, built.result, question.current)
  builtMenus.bring(
    card,
    built.result,
    `${advice ? `⚠️ ${advice}\n` : ''}${understoodWords(understood)}\n✓ ${counted(plan.length, 'ארוחה אחת נבנתה', 'ארוחות נבנו')} — בדוק ושמור${avoided.map((line) => `\n${line}`).join('')}`,
  )
}
