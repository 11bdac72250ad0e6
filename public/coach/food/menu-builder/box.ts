/** Under the menu: a request to the AI for a whole one. */
import { html, type TemplateResult } from 'lit-html'
import { isBuilding } from '../../../shared/ai/builds.ts'
import { requestBox } from '../../../shared/ai/request-box.ts'
import { renderGoalSwitch } from '../../../shared/menu-editor/goal.ts'
import { changed } from '../../../ui/draw.ts'
import { checkField } from '../../../ui/field.ts'
import { fold } from '../../../ui/fold.ts'
import { PDF_OR_IMAGES } from '../../ai-files.ts'
import type { Card } from '../../card.ts'
import { menuOf } from '../menu/menu.ts'
import { generateNutritionWithAI, menuBuild, menuRequestOf } from './build.ts'

const PLACEHOLDER =
  'תאר את המטרה, למשל "בניית מסה לגבר 3 ארוחות ביום". ה-AI יבנה תפריט מלא, עם חלופות למקורות החלבון, הפחמימה והשומן של כל ארוחה.'

/**
 * The text, files and checkbox live in the card's request record, not in this view. The button
 * passes only the card, and the build reads the same record again, so whatever is changed here
 * must be written to that record.
 */
export function menuBuilder(card: Card): TemplateResult {
  const box = menuRequestOf(card)
  // Serves both the summary and the request box. The price in the summary is typed as text, so it
  // must be changed together with the amount of 150 in `menuBuild`.
  const build = menuBuild(card)
  return fold({
    id: 'menu-ai',
    level: 3,
    icon: '✨',
    title: 'בניית תפריט עם AI',
    summary: isBuilding(build) ? '⏳ בונה...' : '150 טוקנים',
    // The goal switch works on the card's menu, from which the build later takes its goal. The
    // checkbox writes to the record first and then calls `changed`, so a redraw finds the new
    // value.
    body: () => html`
      <div class="stack">
        ${renderGoalSwitch(menuOf(card))}
        ${requestBox(box, {
          placeholder: PLACEHOLDER,
          attach: { label: '📎 צרף תפריט / תמונות (עד 5)', wanted: PDF_OR_IMAGES },
          choices: checkField({
            label: '🔀 שהסוכן יבנה גם אופציות מלאות לכל ארוחה',
            hint: '(ארוחה חלופית שלמה, לא רק החלפת מוצר)',
            value: box.wantVariants,
            change(wanted) {
              box.wantVariants = wanted
              changed()
            },
          }),
          button: '✨ בנה תפריט',
          build,
          run: () => generateNutritionWithAI(card),
        })}
      </div>`,
  })
}
