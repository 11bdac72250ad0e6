/**
 * The coach's default training week, written as free text and stored in this browser. The AI follows it unless a request
 * describes its own week.
 */
import { html, type TemplateResult } from 'lit-html'
import { remember, remembered } from '../../device/memory.ts'
import { update } from '../../ui/draw.ts'
import { bindInput, textArea } from '../../ui/field.ts'
import { fold } from '../../ui/fold.ts'
import { recordOf } from '../../ui/sections.ts'
import { toast } from '../../ui/toast.ts'

const KEY = 'ql_default_training_template'

/** Returns the stored text, without unsaved changes. */
export const defaultTemplate = (): string => remembered(KEY) ?? ''

const typedOf = recordOf((_opening: object) => {
  const text = defaultTemplate()
  return { text, stored: text, isSaved: false }
})

const PLACEHOLDER = `יום א׳ — PUSH: חזה, כתפיים, יד אחורית
יום ב׳ — PULL: גב, יד קדמית
יום ג׳ — LEGS: רגליים וישבן
יום ד׳ — UPPER: פלג גוף עליון`

export function isTemplateUnsaved(opening: object): boolean {
  const { text, stored } = typedOf(opening)
  return text.trim() !== stored
}

/** `opening` identifies one opening of a trainee's card. Each has its own unsaved text. */
export function templateBox(opening: object): TemplateResult {
  const typed = typedOf(opening)
  return fold({
    id: 'plan-template',
    level: 3,
    icon: '⚙️',
    title: 'תבנית ברירת מחדל',
    summary: defaultTemplate().split('\n')[0] || 'אין',
    body: () => html`
      <div class="stack">
        ${textArea({
          label: 'מבנה השבוע',
          rows: 4,
          placeholder: PLACEHOLDER,
          hint: 'אם הבקשה מפורטת — התבנית תיבלם. אם כללית ("4 ימים מסה") — AI ילך לפי התבנית.',
          ...bindInput(typed, 'text'),
        })}
        <div class="row">
          <button type="button" class="button" @click=${() => saveDefaultTemplate(typed)}>${typed.isSaved ? '✓ נשמר' : 'שמור תבנית'}</button>
        </div>
      </div>`,
  })
}

function saveDefaultTemplate(typed: ReturnType<typeof typedOf>): void {
  const text = typed.text.trim()
  remember(KEY, text || null)
  if (defaultTemplate() !== text) {
    toast('התבנית לא נשמרה: הדפדפן לא מאפשר לשמור', 'err')
    return
  }
  update(typed, { stored: text, isSaved: true })
  setTimeout(() => update(typed, { isSaved: false }), 1500)
}
