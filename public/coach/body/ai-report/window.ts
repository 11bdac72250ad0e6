/**
 * A window with a report that the AI writes about a trainee's last sixty days. The coach can send it to the trainee.
 * The report keeps its card, so it is never sent to a trainee whose card was opened later.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { nameOf } from '../../../../domain/address.ts'
import { addDays, currentDay } from '../../../../domain/calendar.ts'
import { withoutMarks } from '../../../../domain/emphasis.ts'
import { sb } from '../../../backend.ts'
import { once } from '../../../rows/once.ts'
import { together } from '../../../rows/reading.ts'
import { AiRefusal, askAi, withoutHalfLine } from '../../../shared/ai/ask-ai.ts'
import { markedText } from '../../../shared/ai/marked-text.ts'
import { sendPush } from '../../../shared/push/send-push.ts'
import { press } from '../../../ui/button.ts'
import { copyText } from '../../../ui/copy.ts'
import type { Dialog } from '../../../ui/dialog.ts'
import { changed, update } from '../../../ui/draw.ts'
import { empty, loadFailed, loading, status } from '../../../ui/loading.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { accepted, requireChange } from '../../edit-rights.ts'
import { coachNameFor, panel } from '../../state.ts'
import { noticeTo } from '../../write-to-trainee.ts'
import { reportRequest, type Sixty } from './digest.ts'
import { reportWasSent } from './last-report.ts'
import './report.css'

/**
 * The digest's heading has its own "60" in the text for the AI, so change both together.
 */
const DAYS = 60

/**
 * Opening the window again helps because each opening starts a new report and asks the AI again.
 */
const CUT = 'סוף הדוח חסר, כי התשובה של ה-AI נקטעה. לדוח שלם, סגור ופתח אותו שוב.'

/** One opening of the window. */
interface AiReport {
  card: Card
  /**
   * Optional only because the sheet's view needs the report first. It is set before the report is
   * built.
   */
  sheet?: Dialog
  /**
   * Starts as 'building', and build() then moves it to one of the others. Only 'failed' offers
   * another try, which goes back to 'building'.
   */
  state: 'building' | 'no-data' | 'failed' | 'refused' | 'written'
  /** As the AI has written it, with its marks. */
  text: string
  /** The end of the report is missing, because the answer became too long. */
  isCut: boolean
  /** The error message. */
  why?: string
}

/**
 * Opens the window before any data is read, so the coach sees the waiting text at once. The sheet
 * draws from this same report object, which build() changes in place. The promise settles when the
 * report is written or has failed, not when the window opens.
 */
export async function openAiReport(card: Card): Promise<void> {
  const report: AiReport = { card, state: 'building', text: '', isCut: false }
  const title = `📊 דוח התקדמות — ${nameOf(card.trainee)}`
  report.sheet = openSheet({ title }, () => view(report))
  await build(report)
}

/**
 * Draws one state at a time; what follows the checks is the written report. Lines that hold
 * nothing but marks or spaces are dropped from the list, though copying and sending use the full
 * text. A deputy can copy the report but gets no button to send it.
 */
function view(report: AiReport): TemplateResult {
  const { state, text, isCut, why, card } = report
  if (state === 'building')
    return html`${loading(`🤖 מנתח את ${DAYS} הימים האחרונים...`)}<small class="quiet">בדרך כלל לוקח עד 30 שניות</small>`
  if (state === 'no-data') return empty({ text: `אין מספיק נתונים ב-${DAYS} הימים האחרונים לדוח.` })
  if (state === 'refused') return empty({ icon: '⚠️', text: 'הדוח לא נוצר', more: why })
  if (state === 'failed') return loadFailed(() => build(report), 'שגיאה ביצירת הדוח — נסה שוב', why)
  return html`
    ${isCut ? status(CUT, 'warn') : nothing}
    <ul class="findings">${text
      .split('\n')
      .filter((line) => withoutMarks(line).trim())
      .map((line) => html`<li>${markedText(line)}</li>`)}</ul>
    <footer class="buttons">
      <button type="button" class="button" @click=${press(() => copy(withoutMarks(text)))}>📋 העתק</button>
      ${
        card.isDeputy
          ? nothing
          : html`<button type="button" class="button main" @click=${press(() => approveSendReport(report))}>📩 אשר ושלח ללקוח</button>`
      }
    </footer>`
}

/**
 * Runs for the first try and for each retry, on the same report. Errors from reading the data or
 * asking the AI end up as a state with a message, so callers needn't catch them.
 */
async function build(report: AiReport): Promise<void> {
  const { card } = report
  // Clears the message of an earlier failure and brings back the waiting text during a retry.
  update(report, { state: 'building', why: undefined })
  try {
    const request = reportRequest(card.trainee, await readSixty(card))
    // A null request means too little data. The AI is then not asked, and the state becomes
    // 'no-data'.
    const answer = request && (await askAi(request))
    if (answer) Object.assign(report, { text: withoutHalfLine(answer), isCut: answer.isCut })
    report.state = answer ? 'written' : 'no-data'
  } catch (error) {
    // A refusal is shown without a retry button, unlike other errors such as a failed read.
    const state = error instanceof AiRefusal ? 'refused' : 'failed'
    Object.assign(report, { state, why: (error as Error).message })
  }
  // The steps above set plain fields, so the window shows the outcome only after this call.
  changed()
}

/** Throws if any of the data fails to load: the AI would otherwise report that nothing was done. */
async function readSixty({ email }: Card): Promise<Sixty> {
  // The first day counts too: on 2026-12-31 the data starts at 2026-11-01.
  const since = addDays(currentDay(), -DAYS)
  // Each list is sorted oldest first, as the digest requires: it writes the rows in this order and
  // treats the last exercises as the current ones. Workouts of the same day follow the order in
  // which they were created.
  const { data, error } = await together({
    workouts: sb
      .from('workout_logs')
      .select('log_date,exercises,total_volume')
      .eq('client_email', email)
      .gte('log_date', since)
      .order('log_date')
      .order('created_at'),
    weights: sb
      .from('progress_entries')
      .select('date,weight')
      .eq('client_email', email)
      .gte('date', since)
      .order('date'),
    checkins: sb
      .from('checkins')
      .select('week_date,energy_level,sleep_quality,motivation,adherence')
      .eq('client_email', email)
      .gte('week_date', since)
      .order('week_date'),
  })
  if (error) throw new Error(error.message)
  return data
}

async function copy(text: string): Promise<void> {
  if (await copyText(text)) toast('הדוח הועתק ✓')
  else toast('הדוח לא הועתק — סמן את הטקסט והעתק ידנית', 'err')
}

/**
 * Sends the report as a message and stores it, then tells the trainee by push and updates the mark
 * in the card's header.
 */
async function approveSendReport(report: AiReport): Promise<void> {
  const { card, sheet } = report
  const { email } = card
  const text = withoutMarks(report.text)
  if (!requireChange(email)) return
  const message = `📊 דוח התקדמות מ${coachNameFor(email)}:\n\n${text}`
  // The stored report is the bare text. Only the message has the heading with the coach's name.
  const row = { coach_email: panel.coachEmail, client_email: email, content: text }
  // Both writes go into one call and share one answer, so the steps below depend on both.
  const answer = await once([noticeTo(email, message), sb.from('client_ai_reports').insert(row)])
  // After a failure the window stays open with its text, so the coach can press again without a
  // new report.
  if (!accepted(answer, 'הדוח לא נשלח')) return
  // Not awaited: the report is already stored, and a slow push shouldn't hold the window open.
  void sendPush([email], '📊 דוח התקדמות חדש', `${coachNameFor(email)} שלח לך סיכום התקדמות`)
  reportWasSent(card)
  await sheet!.close()
  toast('הדוח נשלח ללקוח ✓')
}
