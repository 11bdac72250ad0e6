/** Full-page screens for users whose panel can't start or has to stop. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Failure } from '../../../../backend/client/client.ts'
import { gate } from '../../../brand/gate.ts'
import { whenOnline } from '../../../device/connection.ts'
import { isTemporary } from '../../../rows/answers.ts'
import { errorLine, isTokenError } from '../../../rows/load-row.ts'
import { sendProof } from '../../../session/proof.ts'
import { describeToken } from '../../../session/session.ts'
import { restartSignIn } from '../../../session/sign-out.ts'
import { awaitsApproval } from '../../../shared/approval/approval.ts'
import { supportLink } from '../../../shared/support-link.ts'
import { press } from '../../../ui/button.ts'
import { redraw } from '../../../ui/draw.ts'
import { hideLoader } from '../../../ui/loading.ts'
import { logout } from '../chrome/leave.ts'
import './stopped.css'

/** The screen that replaces the panel. Null while the panel works. */
export const stopped = { screen: null as TemplateResult | null }

function stop(emblem: string, title: string, text: unknown, more?: unknown): void {
  const content = html`<div class="stopped" role="alert"><p class="quiet">${text}</p>${more ?? nothing}</div>`
  stopped.screen = gate(title, content, emblem)
  redraw()
  hideLoader()
}

/**
 * Shown after a failed read, which must never look like a missing coach account. Small print gives the details for
 * support. The page reloads by itself when the connection is back.
 */
export async function showLoadError(error: Failure): Promise<void> {
  if (isTemporary(error)) whenOnline(() => location.reload())
  const token = await describeToken()
  stop(
    '⚠️',
    'הטעינה לא הושלמה',
    'תקלה זמנית — החשבון וההרשאות שלך במקום.',
    html`
    ${
      isTokenError(error)
        ? html`<button class="button main tall" @click=${press(restartSignIn)}>התחבר מחדש</button>`
        : html`<button class="button main tall" @click=${() => location.reload()}>נסה שוב</button>`
    }
    <small class="quiet"><bdi>${errorLine(error)}</bdi><br><bdi dir="ltr">${token}</bdi></small>`,
  )
}

/** The sign-in page follows at once, unless the coach has unsaved work and cancels leaving this page. */
export const showSignedOut = (): void =>
  stop(
    '🔒',
    'יצאת מהמערכת',
    'כדי להמשיך צריך להתחבר שוב.',
    html`<a class="button main tall" href="/login/">התחבר מחדש</a>`,
  )

export const showDeputyNotActivated = (): void =>
  stop(
    '👥',
    'חשבון הסגן טרם הופעל',
    'בקש מהמאמן הבכיר לפתוח מחדש את מסך הסגנים ולהוסיף אותך שוב — הפעולה פותחת את הגישה.',
  )

/**
 * New deputies prove their identity by email: the coach who set up their trainee account may know its password, and
 * the panel shows other people's trainees.
 */
export const showProofNeeded = (email: string): void =>
  stop(
    '📬',
    'עוד צעד אחד לפאנל המאמן',
    html`מינו אותך לסגן. כדי שרק אתה תיכנס לפאנל, פתח אותו בפעם הראשונה דרך קישור למייל <bdi dir="ltr">${email}</bdi>.`,
    html`
      <button class="button main tall" @click=${press(() => sendProof(email))}>שלח קישור כניסה</button>
      <p class="quiet">אין לך גישה למייל הזה? מנהל המערכת יכול להחליף אותו. ${supportLink()}</p>
      <a class="button bare small leave" href="/dashboard/">חזרה לאפליקציה שלי</a>`,
  )

export const showPendingApproval = (name: string): void =>
  stop(
    '⏳',
    'ממתין לאישור',
    html`שלום <bdi>${name}</bdi>! הבקשה שלך התקבלה.`,
    html`
      ${awaitsApproval('הרשמה ויצירת חשבון')}
      <button class="button bare small leave" @click=${press(logout)}>יציאה מהמערכת</button>`,
  )
