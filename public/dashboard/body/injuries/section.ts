/** Advises which exercises to avoid: the AI compares the trainee's injuries with the exercises of the plan. */
import { html, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import {
  type AiAnswer,
  AiRefusal,
  readText,
  refusalIn,
  sendToAi,
  withoutHalfLine,
} from '../../../shared/ai/ask-ai.ts'
import { press } from '../../../ui/button.ts'
import { update } from '../../../ui/draw.ts'
import { status } from '../../../ui/loading.ts'
import { whenNear } from '../../../ui/when-near.ts'
import { contentIsLocked } from '../../app/coaching/period.ts'
import type { AppSection } from '../../parts.ts'
import { plan, trainingPlanLocal } from '../../read.ts'
import { app } from '../../state.ts'

const SYSTEM = `אתה פיזיותרפיסט-ספורט. בהינתן פציעות של מתאמן ורשימת תרגילים בתוכנית שלו, החזר בעברית קצר וברור:
🚫 להימנע: תרגילים מהרשימה שעלולים להחמיר את הפציעה (עם סיבה במילה-שתיים)
✅ חלופה בטוחה: לכל תרגיל שסימנת להימנע — חלופה שעובדת אותו שריר בלי להעמיס על הפגוע
⚠️ דגש כללי אחד לאימון עם הפציעה.
אם תרגיל מהרשימה בטוח — אל תזכיר אותו. תמציתי, בולטים, בלי הקדמות. זו הנחיה כללית ולא ייעוץ רפואי — הוסף שורת סיום קצרה שכדאי להתייעץ עם רופא/פיזיו.`

const MOST_EXERCISES = 40
/** How long to wait for the AI, in seconds. */
const TIMEOUT = 90

/** Kept while the page is open. The AI is asked automatically once, and again after each newly reported injury. */
const guide = {
  state: 'unasked' as 'unasked' | 'asking' | 'answered' | 'failed',
  /** The injuries that the answer refers to. */
  notes: '',
  /** After a failure, why trying again would not help. */
  answer: '',
}

export const injurySection: AppSection = {
  id: 'injury-ai-section',
  // After the coaching has ended, the plan is locked, so there is no advice on it.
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
  if (guide.state === 'failed') return status(guide.answer || 'שגיאה בניתוח — נסה שוב', 'err')
  if (guide.state === 'answered') return html`<p class="lines" dir="auto">${guide.answer}</p>`
  return status('🤖 מנתח את הפציעות מול התרגילים שלך...', 'busy')
}

/** Asks the AI only near the screen, to save requests. With a new function for each render, it would ask each time. */
const askWhenNear = (card?: Element): void => {
  if (card) whenNear(card, () => injuryGuidance())
}

/** Joins the trainee's injuries into one text. Other pages write this list too, so its items may have any form. */
const notesOf = (): string =>
  (Array.isArray(app.clientData?.injuries) ? app.clientData.injuries : [])
    .map((injury) => (typeof injury?.note === 'string' ? injury.note.trim() : ''))
    .filter(Boolean)
    .join('; ')

export async function injuryGuidance(force = false): Promise<void> {
  const notes = notesOf()
  // Without the plan, the advice couldn't name the trainee's exercises.
  if (!notes || guide.state === 'asking' || !plan.of(app)) return
  if (guide.state === 'answered' && guide.notes === notes && !force) return
  update(guide, { state: 'asking' })
  try {
    update(guide, { state: 'answered', notes, answer: await ask(notes) })
  } catch (error) {
    update(guide, { state: 'failed', answer: error instanceof AiRefusal ? error.message : '' })
  }
}

async function ask(notes: string): Promise<string> {
  const names = trainingPlanLocal().flatMap(({ exercises }) => exercises?.map(({ name }) => name) ?? [])
  const exercises = [...new Set(names)].filter(Boolean).slice(0, MOST_EXERCISES)
  const content = `פציעות: ${notes}\nתרגילים בתוכנית: ${exercises.join(', ') || 'לא הוגדרה תוכנית'}`
  const messages = [{ role: 'user' as const, content }]
  const response = await sendToAi(
    { about: app.currentEmail, max_tokens: 600, system: SYSTEM, messages },
    TIMEOUT,
  )
  const answer = (await response.json()) as AiAnswer
  const refused = refusalIn(answer)
  if (refused) throw new AiRefusal(refused)
  if (!response.ok) throw new Error(`HTTP ${response.status}`)
  return withoutHalfLine(readText(answer)) || 'שגיאה בקבלת ההנחיות'
}
