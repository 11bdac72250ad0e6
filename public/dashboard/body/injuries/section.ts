/** Advises which exercises to avoid: the AI compares the trainee's injuries with the exercises of the plan. */
import { html, type TemplateResult } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { ref } from 'lit-html/directives/ref.js'
import { declaredIn } from '../../../../domain/declared-health.ts'
import { addressRule } from '../../../../domain/genders.ts'
import {
  type AiAnswer,
  AiRefusal,
  readText,
  refusalIn,
  sendToAi,
  withoutHalfLine,
} from '../../../shared/ai/ask-ai.ts'
import { markedText } from '../../../shared/ai/marked-text.ts'
import { press } from '../../../ui/button.ts'
import { update } from '../../../ui/draw.ts'
import { status } from '../../../ui/loading.ts'
import { whenNear } from '../../../ui/when-near.ts'
import { contentIsLocked } from '../../app/coaching/period.ts'
import type { AppSection } from '../../parts.ts'
import { plan, trainingPlanLocal } from '../../read.ts'
import { app } from '../../state.ts'
import { declaration } from '../declaration/signed.ts'

const SYSTEM = `אתה פיזיותרפיסט-ספורט. בהינתן פציעות של מתאמן ורשימת תרגילים בתוכנית שלו, החזר בעברית קצר וברור:
🚫 להימנע: תרגילים מהרשימה שעלולים להחמיר את הפציעה (עם סיבה במילה-שתיים)
✅ חלופה בטוחה: לכל תרגיל שסימנת להימנע — חלופה שעובדת אותו שריר בלי להעמיס על הפגוע
⚠️ דגש כללי אחד לאימון עם הפציעה.
אם תרגיל מהרשימה בטוח — אל תזכיר אותו. תמציתי, בולטים, בלי הקדמות. זו הנחיה כללית ולא ייעוץ רפואי — הוסף שורת סיום קצרה שכדאי להתייעץ עם רופא/פיזיו.`

const MOST_EXERCISES = 40
/** Enough for forty exercises: a missing end may name one to avoid. */
const MOST_TOKENS = 1200
/** How long to wait for the AI, in seconds. */
const TIMEOUT = 90

/**
 * Kept while the page is open. The AI is asked automatically once, and again when the injuries, the plan's exercises or the
 * health declaration change: what the advice doesn't name counts as safe.
 */
const guide = {
  state: 'unasked' as 'unasked' | 'asking' | 'answered' | 'failed',
  /** The facts that the last answer or failure refers to. */
  facts: '',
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

/** Other facts render a new section, which asks again once it is near. */
const view = (): TemplateResult => html`${keyed(factsNow(), card())}`

const card = (): TemplateResult => html`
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
  const isCurrent = guide.facts === factsNow()
  if (guide.state === 'failed' && isCurrent) return status(guide.answer || 'שגיאה בניתוח — נסה שוב', 'err')
  if (guide.state === 'answered' && isCurrent)
    return html`<p class="lines" dir="auto">${markedText(guide.answer)}</p>`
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

function questionNow(): string {
  const names = trainingPlanLocal().flatMap(({ exercises }) => exercises?.map(({ name }) => name) ?? [])
  const exercises = [...new Set(names)].filter(Boolean).slice(0, MOST_EXERCISES)
  return `פציעות: ${notesOf()}\nתרגילים בתוכנית: ${exercises.join(', ') || 'לא הוגדרה תוכנית'}`
}

/** The declaration isn't part of the question: it is sent with each request to the AI. */
const factsNow = (): string => [questionNow(), ...declaredIn(declaration.of(app)?.[0]?.answers)].join('\n')

export async function injuryGuidance(force = false): Promise<void> {
  // Without the plan, the advice couldn't name the trainee's exercises.
  if (!notesOf() || guide.state === 'asking' || !plan.of(app)) return
  const facts = factsNow()
  if (guide.state === 'answered' && guide.facts === facts && !force) return
  update(guide, { state: 'asking' })
  try {
    update(guide, { state: 'answered', facts, answer: await ask(questionNow()) })
  } catch (error) {
    update(guide, { state: 'failed', facts, answer: error instanceof AiRefusal ? error.message : '' })
  }
  // Something has changed while the AI was answering.
  if (factsNow() !== facts) await injuryGuidance()
}

async function ask(content: string): Promise<string> {
  const messages = [{ role: 'user' as const, content }]
  const system = `${SYSTEM}\n${addressRule(app.clientData?.gender)}`
  const response = await sendToAi(
    { about: app.currentEmail, max_tokens: MOST_TOKENS, system, messages },
    TIMEOUT,
  )
  const answer = (await response.json()) as AiAnswer
  const refused = refusalIn(answer)
  if (refused) throw new AiRefusal(refused)
  if (!response.ok) throw new Error(`HTTP ${response.status}`)
  const read = readText(answer)
  const advice = withoutHalfLine(read) || 'שגיאה בקבלת ההנחיות'
  return read.isCut ? `${advice}\n\n⚠️ סוף ההנחיות חסר: תרגיל שלא מופיע כאן לא בהכרח בטוח.` : advice
}
