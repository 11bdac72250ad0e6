/** A coach's library of training plans and menus. Templates are copies: later edits never change the original. */
import { html, type TemplateResult } from 'lit-html'
import type { Tables } from '../../backend/client/client.ts'
import { counted } from '../../domain/numbers.ts'
import { sb } from '../backend.ts'
import { once } from '../rows/once.ts'
import { reading } from '../rows/reading.ts'
import { ask, askText } from '../ui/ask.ts'
import { press } from '../ui/button.ts'
import { date } from '../ui/dates.ts'
import type { Dialog } from '../ui/dialog.ts'
import { empty } from '../ui/loading.ts'
import { openSheet } from '../ui/sheet.ts'
import { toast } from '../ui/toast.ts'
import { type Card, openCard } from './card.ts'
import { accepted, requireEdit } from './edit-rights.ts'
import { panel } from './state.ts'
import { resultIsStored } from './unsaved-charges.ts'
import './templates.css'

/** What the plan editor and the menu editor provide, so that both can use templates. */
export interface TemplateEditor {
  /**
   * Picks the texts in `words` and is also the value stored in the `kind` column. Renaming one
   * would leave the templates saved under the old value out of the list.
   */
  kind: 'training' | 'nutrition'
  /** The days or meals on screen, including unsaved changes. */
  current(): readonly unknown[]
  /** Replaces them with those of a template, renders them and scrolls there. The coach still has to save the plan. */
  replace(items: unknown[]): unknown
}

type Template = Tables['plan_templates']['row']

/**
 * `as const` keeps each `count` a pair, singular first and plural second, which `row` takes apart
 * in that order.
 */
const words = {
  training: {
    title: '📚 תבניות אימון',
    count: ['יום אימון אחד', 'ימי אימון'],
    none: 'אין ימי אימון לשמור',
    name: 'שם התבנית (למשל "מסה 4 ימים ABCD"):',
    replace: 'להחליף את תוכנית האימון הנוכחית בתבנית? (עדיין לא נשמר — תוכל לבדוק לפני שמירה)',
  },
  nutrition: {
    title: '📚 תבניות תזונה',
    count: ['ארוחה אחת', 'ארוחות'],
    none: 'אין ארוחות לשמור',
    name: 'שם התבנית (למשל "תפריט חיטוב 2000 קל׳"):',
    replace: 'להחליף את התפריט הנוכחי בתבנית? (עדיין לא נשמר)',
  },
} as const

/**
 * Copies what is on screen, unsaved changes included, asks for a name and stores the copy under
 * this coach. An empty plan is refused before the question, so the coach doesn't name something
 * that can't be saved.
 */
export async function saveAsTemplate({ kind, current }: TemplateEditor): Promise<void> {
  if (!requireEdit()) return
  // Taken before the question and the insert, so that resultIsStored gets the card that was open
  // when the plan was copied, even if another is opened meanwhile.
  const card = openCard()
  // A deep copy, so edits made while the question is open don't slip into the template.
  const plan = structuredClone(current())
  if (!plan.length) return toast(words[kind].none, 'err')
  const name = await askText(words[kind].name, { yes: 'שמור' })
  if (name === null) return
  if (!name.trim()) return toast('צריך שם לתבנית', 'err')

  const row = { coach_email: panel.coachEmail, kind, name: name.trim(), plan }
  if (!accepted(await once(sb.from('plan_templates').insert(row)))) return
  resultIsStored(card, kind === 'training' ? 'plan' : 'menu') // an AI result counts as stored once it is in a template
  toast('התבנית נשמרה 📚 ✓')
}

/** One opening of the library. */
interface Library {
  editor: TemplateEditor
  card: Card
  /**
   * Optional because the library has to exist first: the function that draws the sheet already
   * refers to it. openTemplates fills it in right after openSheet returns.
   */
  sheet?: Dialog
}

const templates = reading(({ editor }: Library) =>
  sb
    .from('plan_templates')
    .select()
    .eq('coach_email', panel.coachEmail)
    .eq('kind', editor.kind)
    .order('created_at', 'desc'),
)

/**
 * Makes a new library object for each opening, and the rows are loaded and shown for that object.
 * The card is fixed here, so a template goes to the trainee who was open at this moment or to
 * nobody.
 */
export function openTemplates(editor: TemplateEditor): void {
  const library: Library = { editor, card: openCard() }
  library.sheet = openSheet({ title: words[editor.kind].title, layout: 'side' }, () =>
    templates.view(library, 'התבניות לא נטענו', (rows) => list(library, rows)),
  )
  void templates.load(library)
}

const list = (library: Library, rows: readonly Template[]): TemplateResult =>
  rows.length
    ? html`<ul class="list">${rows.map((template) => row(template, library))}</ul>`
    : empty({ icon: '📚', text: 'אין תבניות עדיין — בנה תוכנית ולחץ "💾 שמור כתבנית"' })

function row({ id, name, plan, created_at }: Template, library: Library): TemplateResult {
  const [one, many] = words[library.editor.kind].count
  // A stored plan that isn't a list counts as 0 items, while a list of four days is counted as 4.
  // applyTemplate refuses to apply the former.
  const size = counted(Array.isArray(plan) ? plan.length : 0, one, many)
  return html`
    <li class="stack plan-template">
      <p><b>${name}</b><br><small class="quiet">${size} · ${date(created_at)}</small></p>
      <span class="row">
        <button class="button grow" @click=${press(() => applyTemplate(id, library))}>↧ החל על המתאמן</button>
        <button class="button bare icon" aria-label=${`מחק את ${name}`} @click=${press(() => deleteTemplate(id, library))}>🗑</button>
      </span>
    </li>`
}

/**
 * Reads the template again when pressed instead of using the row in the list. One that was deleted
 * since the list loaded gives no plan and ends with a message, before anything on screen is
 * replaced.
 */
async function applyTemplate(id: number, { editor, card, sheet }: Library): Promise<void> {
  if (!requireEdit()) return
  const answer = await sb
    .from('plan_templates')
    .select('plan')
    .eq('id', id)
    .eq('coach_email', panel.coachEmail)
    .maybeOne()
  if (!accepted(answer)) return
  const plan = answer.data?.plan
  if (!Array.isArray(plan)) return toast('התבנית לא נמצאה', 'err')
  // With nothing in the editor there is nothing to lose, so the question is skipped.
  if (editor.current().length && !(await ask(words[editor.kind].replace, { yes: 'החלף' }))) return
  // Checked after the read and the question, during which the coach may have left this trainee.
  // Without it, the template could land in an editor whose card is no longer open.
  if (!card.isOpen()) return toast('בחר מתאמן קודם', 'err')

  // Close the sheet first: the page can't scroll while one is open.
  await sheet!.close()
  await editor.replace(plan)
  // The card may also have closed during the replacement. The message asks the coach to check and
  // save, which would make no sense then.
  if (!card.isOpen()) return
  toast('התבנית הוחלה — בדוק ולחץ שמור ✓')
}

/**
 * Reloads with the same library object, the one that the open sheet draws from, so the list there
 * is renewed. A refused deletion leaves the list as it was.
 */
async function deleteTemplate(id: number, library: Library): Promise<void> {
  if (!(await ask('למחוק את התבנית?', { yes: 'מחק', danger: true }))) return
  const deletion = sb.from('plan_templates').delete().eq('id', id).eq('coach_email', panel.coachEmail)
  if (accepted(await deletion)) await templates.load(library)
}
