/** The alert about a trainee who may leave: the coach sends them the suggested message, or dismisses the alert. */
import { html, type TemplateResult } from 'lit-html'
import type { Answer } from '../../../../backend/client/client.ts'
import { localPart } from '../../../../domain/address.ts'
import { chatLink, internationalPhone } from '../../../../domain/phone.ts'
import { sb } from '../../../backend.ts'
import { isUnanswered, succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { sendPush } from '../../../shared/push/send-push.ts'
import { press } from '../../../ui/button.ts'
import { textArea } from '../../../ui/field.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { churn, churnAlertOf, hideAlert } from '../../churn-alerts.ts'
import { accepted, requireEdit } from '../../edit-rights.ts'
import { type ChurnAlert, coachNameFor, ownTrainees, panel, traineeOf } from '../../state.ts'
import { noticeTo } from '../../write-to-trainee.ts'
import './churn.css'

/**
 * Opens a sheet about one alert and carries out the coach's answer: a chat message, a message
 * through WhatsApp, or a dismissal. Each handler checks the edit rights, hides the alert and
 * closes the sheet, but the order differs. The chat message waits for the database before anything
 * is hidden, while the other two hide the alert at once and store its status alongside. The
 * handlers take the text from `messageOf`, so they send what the field last held.
 */
type Close = () => unknown

/** Messages that the coach has edited, by the alert's id: neither a closed sheet nor a reload of the alerts loses them. */
const typedFor = new Map<number, string>()
/**
 * With `??`, a text that the coach has emptied stays empty and doesn't turn back into the
 * suggestion.
 */
const messageOf = ({ id, suggested_message }: ChurnAlert): string =>
  typedFor.get(id) ?? suggested_message ?? ''

/** Does nothing if the alert has already been handled. */
export function openChurnModal(email: string): void {
  const alert = churnAlertOf(email)
  if (!alert) return
  const name = alert.client_name || localPart(email)
  const sheet = openSheet(
    { title: `${name} בסיכון נטישה` },
    view(alert, () => sheet.close()),
  )
}

const view = (alert: ChurnAlert, close: Close): TemplateResult => {
  // A missing score counts as 0. The tone turns to "bad" at 80, so 79 is still "warn".
  const risk = alert.risk_score ?? 0
  return html`
    <div class="row churn-risk">
      <b class=${`num huge tone ${risk >= 80 ? 'bad' : 'warn'}`}>${risk}%</b>
      <section class="grow">
        <h3>מה זוהה</h3>
        ${alert.reasons?.length ? alert.reasons.map((reason) => html`<p>• ${reason}</p>`) : '—'}
      </section>
    </div>
    ${textArea({
      label: '✨ הודעת החזרה מוכנה (אפשר לערוך)',
      rows: 4,
      value: messageOf(alert),
      input: (text) => void typedFor.set(alert.id, text),
    })}
    <footer class="stack">
      <div class="buttons">
        <button class="button main" @click=${press(() => churnSendChat(alert, close))}>💬 שלח בצ׳אט</button>
        <button class="button" @click=${press(() => copyForWhatsApp(alert, close))}>וואטסאפ</button>
      </div>
      <button class="button bare" @click=${press(() => churnDismiss(alert, close))}>התעלם מההתראה</button>
    </footer>`
}

async function churnSendChat(alert: ChurnAlert, close: Close): Promise<void> {
  if (!requireEdit()) return
  const text = messageOf(alert).trim()
  if (!text) return toast('אין הודעה לשליחה', 'err')
  // The condition on "new" keeps the update from matching an alert that was already answered, for
  // example on another device.
  const answer = await once([statusOf(alert, 'sent').eq('status', 'new'), noticeTo(alert.client_email, text)])
  // The sheet and the edited text stay in either case. The alerts are loaded again only if an
  // answer came, since they are then out of date.
  if (!succeeded(answer, 'ההתראה כבר טופלה')) return void (isUnanswered(answer) || churn.load(panel))
  // Not awaited, so the notification can't hold up the sheet. Spreading the text cuts it at 80
  // whole code points and never through the middle of an emoji's surrogate pair.
  void sendPush(
    [alert.client_email],
    `💬 הודעה חדשה מ${coachNameFor(alert.client_email)}`,
    [...text].slice(0, 80).join(''),
  )
  hideAlert(alert)
  await close()
  toast('ההודעה נשלחה בצ׳אט ✓')
}

async function copyForWhatsApp(alert: ChurnAlert, close: Close): Promise<void> {
  if (!requireEdit()) return
  // The phone number comes from this list. Before it has loaded, a trainee with a phone would look
  // like one without.
  if (!ownTrainees.of(panel)) return toast('רשימת המתאמנים עוד לא נטענה — נסה שוב בעוד רגע', 'err')
  const text = messageOf(alert).trim()
  const phone = internationalPhone(traineeOf(alert.client_email)?.phone)
  // Not awaited: browsers open a window only directly after a press.
  navigator.clipboard?.writeText(text).catch(() => {})
  if (phone) open(chatLink(phone, text), '_blank', 'noopener')
  else toast('ההודעה הועתקה (אין טלפון ללקוח)')
  void churnSetStatus(alert, 'sent')
  await close()
}

async function churnDismiss(alert: ChurnAlert, close: Close): Promise<void> {
  if (!requireEdit()) return
  // Started before the sheet closes and awaited after it, so the coach doesn't wait for the
  // database, yet success is only announced once it has answered.
  const stored = churnSetStatus(alert, 'dismissed')
  await close()
  if (accepted(await stored, 'ההתראה לא נסגרה')) toast('ההתראה נסגרה')
}

/** Hides the alert at once. If the status isn't stored, the alert is back when the panel opens again. */
function churnSetStatus(alert: ChurnAlert, status: 'sent' | 'dismissed'): Promise<Answer<{ id: number }[]>> {
  hideAlert(alert)
  return statusOf(alert, status).returning('id').then()
}

/**
 * Returns a statement that callers still extend: `churnSendChat` adds a condition, and
 * `churnSetStatus` asks for the id of the changed row.
 */
const statusOf = ({ id }: ChurnAlert, status: 'sent' | 'dismissed') =>
  sb.from('churn_alerts').update({ status }).eq('id', id)
