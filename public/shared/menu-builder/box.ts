/** The form for having the AI build a whole new menu. It is shown below the current menu. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { bindChange, checkField } from '../../ui/field.ts'
import { fold } from '../../ui/fold.ts'
import { isBuilding, priceOf } from '../ai/builds.ts'
import { type AiRequestBox, type BoxOnPage, requestBox, type StatusMessage } from '../ai/request-box.ts'
import { avoidedNotes } from '../menu-editor/avoided.ts'
import { renderGoalSwitch } from '../menu-editor/goal.ts'
import type { EditedMenu } from '../menu-editor/menu.ts'
import { type MenuRequest, messageOf } from './build.ts'

const PLACEHOLDER =
  'תאר את המטרה, למשל "בניית מסה לגבר 3 ארוחות ביום". ה-AI יבנה תפריט מלא, עם חלופות למקורות החלבון, הפחמימה והשומן של כל ארוחה.'

type MenuBuilder = BoxOnPage & {
  menu: EditedMenu
  /** Without `wantVariants`, the form doesn't offer alternative meals. */
  request: AiRequestBox & Partial<MenuRequest>
}

export const menuBuilder = ({ menu, request, ...shown }: MenuBuilder): TemplateResult =>
  fold({
    id: 'menu-ai',
    level: 3,
    icon: '✨',
    title: 'בניית תפריט עם AI',
    summary: isBuilding(shown.build) ? '⏳ בונה...' : priceOf(shown.build),
    body: () => html`
      <div class="stack">
        ${renderGoalSwitch(menu, request.text)}
        ${requestBox(request, {
          placeholder: PLACEHOLDER,
          choices: request.wantVariants === undefined ? nothing : wholeOptions(request),
          button: '✨ בנה תפריט',
          message: messageOf(request, menu),
          ...shown,
        })}
        ${isBuilt(request.message) && !isBuilding(shown.build) ? avoidedNotes(menu) : nothing}
      </div>`,
  })

/** After a failure, the warnings about the present menu would look like its reason. */
const isBuilt = (message: StatusMessage | null): boolean => !!message && message.kind !== 'err'

const wholeOptions = (request: Partial<MenuRequest>) =>
  checkField({
    label: '🔀 שהסוכן יבנה גם אופציות מלאות לכל ארוחה',
    hint: '(ארוחה חלופית שלמה, לא רק החלפת מוצר)',
    ...bindChange(request, 'wantVariants'),
  })
