/**
 * Trainees who may leave. A nightly check finds them and prepares words to win each one back; here the coach
 * reads why, and sends them or lets it be.
 */
import { html, type TemplateResult } from 'lit-html'
import type { Answer } from '../../../../backend/client/client.ts'
import { localPart } from '../../../../domain/address.ts'
import { chatLink, internationalPhone } from '../../../../domain/phone.ts'
import { sb } from '../../../backend.ts'
import { sendPush } from '../../../shared/push/send-push.ts'
import { press } from '../../../ui/button.ts'
import { textArea } from '../../../ui/field.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { toast } from '../../../ui/toast.ts'
import { requireEdit, succeeded } from '../../edit-rights.ts'
import { type ChurnAlert, panel, traineeOf } from '../../state.ts'
import { writeToTrainee } from '../../talk/chat/write.ts'
import { churn, churnAlertOf } from './alerts.ts'
import './churn.css'

type Close = () => unknown

/** Opens nothing when his alert was handled meanwhile. */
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
      value: alert.suggested_message,
      // Kept with the alert: closed by mistake and opened again, it still says what he wrote.
      input: (text) => {
        alert.suggested_message = text
      },
    })}
    <footer class="stack">
      <div class="buttons">
        <button class="button main" @click=${press(() => churnSendChat(alert, close))}>💬 שלח בצ׳אט</button>
        <button class="button" @click=${press(() => churnCopyWA(alert, close))}>וואטסאפ</button>
      </div>
      <button class="button bare" @click=${press(() => churnDismiss(alert, close))}>התעלם מההתראה</button>
    </footer>`
}

const messageOf = ({ suggested_message }: ChurnAlert) => suggested_message?.trim() ?? ''

async function churnSendChat(alert: ChurnAlert, close: Close): Promise<void> {
  if (!requireEdit()) return
  const text = messageOf(alert)
  if (!text) return toast('אין הודעה לשליחה', 'err')
  if (!succeeded(await writeToTrainee(alert.client_email, text))) return
  void sendPush([alert.client_email], '💬 הודעה חדשה מהמאמן', [...text].slice(0, 80).join(''))
  void churnSetStatus(alert, 'sent')
  await close()
  toast('ההודעה נשלחה בצ׳אט ✓')
}

async function churnCopyWA(alert: ChurnAlert, close: Close): Promise<void> {
  if (!requireEdit()) return
  const text = messageOf(alert)
  const phone = internationalPhone(traineeOf(alert.client_email)?.phone)
  // Not awaited: a browser opens a window only in the moment of the press.
  navigator.clipboard?.writeText(text).catch(() => {})
  if (phone) open(chatLink(phone, text), '_blank', 'noopener')
  else toast('ההודעה הועתקה (אין טלפון ללקוח)')
  void churnSetStatus(alert, 'sent')
  await close()
}

async function churnDismiss(alert: ChurnAlert, close: Close): Promise<void> {
  if (!requireEdit()) return
  const stored = churnSetStatus(alert, 'dismissed')
  await close()
  if (succeeded(await stored, 'ההתראה לא נסגרה. נסה שוב.')) toast('ההתראה נסגרה')
}

/** Gone from this page at once. Should it not be stored, it is back when the panel opens again. */
function churnSetStatus(
  { id, client_email }: ChurnAlert,
  status: 'sent' | 'dismissed',
): Promise<Answer<{ id: number }[]>> {
  churn.change(panel, (alerts) => new Map([...alerts].filter(([email]) => email !== client_email)))
  return sb.from('churn_alerts').update({ status }).eq('id', id).returning('id').then()
}
