/** The screens on which the start ends when there is no panel to show. Each takes the whole page. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Failure } from '../../../../backend/client/client.ts'
import { gate } from '../../../brand/gate.ts'
import { whenLineIsBack } from '../../../device/line.ts'
import { errLine, isAuthErr } from '../../../rows/load-row.ts'
import { isPassing } from '../../../rows/once.ts'
import { sendProof } from '../../../session/proof.ts'
import { zvTokenDiag } from '../../../session/session.ts'
import { zvRelogin } from '../../../session/sign-out.ts'
import { awaitsApproval } from '../../../shared/approval/approval.ts'
import { press } from '../../../ui/button.ts'
import { redraw } from '../../../ui/draw.ts'
import { hideLoader } from '../../../ui/loading.ts'
import { logout } from '../chrome/leave.ts'
import './stopped.css'

/** Takes the page's whole place once the start has ended here. */
export const stopped = { screen: null as TemplateResult | null }

function stop(emblem: string, title: string, text: unknown, more?: unknown): void {
  const content = html`<div class="stopped" role="alert"><p class="quiet">${text}</p>${more ?? nothing}</div>`
  stopped.screen = gate(title, content, { emblem })
  redraw()
  hideLoader()
}

/**
 * A failed read is never taken for a missing coach. Small print says what happened, for whoever helps him. When the line is
 * back the panel begins anew by itself.
 */
export async function showLoadError(error: Failure): Promise<void> {
  if (isPassing(error)) whenLineIsBack(() => location.reload())
  const token = await zvTokenDiag()
  stop(
    '⚠️',
    'הטעינה לא הושלמה',
    'תקלה זמנית — החשבון וההרשאות שלך במקום.',
    html`
    ${
      isAuthErr(error)
        ? html`<button class="button main tall" @click=${press(zvRelogin)}>התחבר מחדש</button>`
        : html`<button class="button main tall" @click=${() => location.reload()}>נסה שוב</button>`
    }
    <small class="quiet"><bdi>${errLine(error)}</bdi><br><bdi dir="ltr">${token}</bdi></small>`,
  )
}

/** Stays only where the browser asks about unsaved work, and he doesn't go on to the sign-in page. */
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

/** His coach may know his password, and a panel shows other people's trainees: the mail proves that it is he. */
export const showProofNeeded = (email: string): void =>
  stop(
    '📬',
    'עוד צעד אחד לפאנל המאמן',
    html`מינו אותך לסגן. כדי שרק אתה תיכנס לפאנל, פתח אותו בפעם הראשונה דרך קישור למייל <bdi dir="ltr">${email}</bdi>.`,
    html`
      <button class="button main tall" @click=${press(() => sendProof(email))}>שלח קישור כניסה</button>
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
