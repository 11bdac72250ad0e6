/** What to leave out while something hurts: the AI reads his injuries against the exercises of his plan. */
import { html, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { type AiAnswer, sendToAi, textOf } from '../../../shared/ai/ask-ai.ts'
import { press } from '../../../ui/button.ts'
import { changed } from '../../../ui/draw.ts'
import { status } from '../../../ui/loading.ts'
import { whenNear } from '../../../ui/when-near.ts'
import { contentIsLocked } from '../../app/coaching/period.ts'
import type { Place } from '../../place.ts'
import { plan, trainingPlanLocal } from '../../read.ts'
import { app } from '../../state.ts'

const SYSTEM = `אתה פיזיותרפיסט-ספורט. בהינתן פציעות של מתאמן ורשימת תרגילים בתוכנית שלו, החזר בעברית קצר וברור:
🚫 להימנע: תרגילים מהרשימה שעלולים להחמיר את הפציעה (עם סיבה במילה-שתיים)
✅ חלופה בטוחה: לכל תרגיל שסימנת להימנע — חלופה שעובדת אותו שריר בלי להעמיס על הפגוע
⚠️ דגש כללי אחד לאימון עם הפציעה.
אם תרגיל מהרשימה בטוח — אל תזכיר אותו. תמציתי, בולטים, בלי הקדמות. זו הנחיה כללית ולא ייעוץ רפואי — הוסף שורת סיום קצרה שכדאי להתייעץ עם רופא/פיזיו.`

const MOST_EXERCISES = 40
/** In seconds. */
const PATIENCE = 90

/** As long as the page is open: the AI is asked once by itself, and again when he reports something new. */
const guide = {
  state: 'unasked' as 'unasked' | 'asking' | 'answered' | 'failed',
  /** The injuries that the answer is about. */
  notes: '',
  answer: '',
}

export const injurySection: Place = {
  id: 'injury-ai-section',
  // Once his coaching has ended his plan is locked, and the AI reads it for nobody.
  view: () =>
    Array.isArray(app.clientData?.injuries) && app.clientData.injuries.length && !contentIsLocked()
      ? view()
      : null,
}

const view = (): TemplateResult => html`
  <section id="injury-ai-section" class="card" ${ref(plan.of(app) ? askWhenNear : undefined)}>
    <header class="row">
      <h2 class="grow">🩹 הנחיות אימון לפי הפציעות שלך</h2>
      <button
        type="button" class="button small" id="inj-ai-btn" ?disabled=${guide.state === 'asking' || !plan.of(app)}
        @click=${press(() => injuryGuidance(true))}
      >${{ unasked: '🤖 מה להימנע?', asking: 'מנתח...', answered: '🔄 רענן', failed: '🔄 רענן' }[guide.state]}</button>
    </header>
    ${plan.view(app, 'התוכנית לא נטענה', body, 1)}
  </section>`

function body(): TemplateResult {
  if (!notesOf()) return html`<p class="quiet">אין פציעות מדווחות.</p>`
  if (guide.state === 'failed') return status('שגיאה בניתוח — נסה שוב', 'err')
  if (guide.state === 'answered') return html`<p class="lines" dir="auto">${guide.answer}</p>`
  return status('🤖 מנתח את הפציעות מול התרגילים שלך...', 'busy')
}

/** It costs a request to the AI: only for who comes to see the card. The same function each time, or it would ask anew. */
const askWhenNear = (card?: Element): void => {
  if (card) whenNear(card, () => injuryGuidance())
}

/** The coach's page writes this list too, so it may hold anything. */
const notesOf = (): string =>
  (Array.isArray(app.clientData?.injuries) ? app.clientData.injuries : [])
    .map((injury) => (typeof injury?.note === 'string' ? injury.note.trim() : ''))
    .filter(Boolean)
    .join('; ')

export async function injuryGuidance(force = false): Promise<void> {
  const notes = notesOf()
  // A plan that was not read is not a missing one: the advice would name no exercise of his.
  if (!notes || guide.state === 'asking' || !plan.of(app)) return
  if (guide.state === 'answered' && guide.notes === notes && !force) return
  guide.state = 'asking'
  changed()
  const answer = await ask(notes).catch(() => null)
  Object.assign(guide, answer ? { state: 'answered', notes, answer } : { state: 'failed' })
  changed()
}

async function ask(notes: string): Promise<string> {
  const names = trainingPlanLocal().flatMap(({ exercises }) => exercises?.map(({ name }) => name) ?? [])
  const exercises = [...new Set(names)].filter(Boolean).slice(0, MOST_EXERCISES)
  const content = `פציעות: ${notes}\nתרגילים בתוכנית: ${exercises.join(', ') || 'לא הוגדרה תוכנית'}`
  const messages = [{ role: 'user' as const, content }]
  const response = await sendToAi({ max_tokens: 600, system: SYSTEM, messages }, PATIENCE)
  if (!response.ok) throw new Error(`HTTP ${response.status}`)
  return textOf((await response.json()) as AiAnswer)?.trim() || 'שגיאה בקבלת ההנחיות'
}
