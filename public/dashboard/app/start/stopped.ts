/** The cards that the app shows when it can't open. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Failure } from '../../../../backend/client/client.ts'
import { hasLapsed, selfServePlan } from '../../../../domain/self-serve.ts'
import { sb } from '../../../backend.ts'
import { gate } from '../../../brand/gate.ts'
import { errorLine, isTokenError } from '../../../rows/load-row.ts'
import { reading } from '../../../rows/reading.ts'
import { restartSignIn } from '../../../session/sign-out.ts'
import { settings } from '../../../settings.ts'
import { awaitsApproval } from '../../../shared/approval/approval.ts'
import { supportLink } from '../../../shared/support-link.ts'
import { press } from '../../../ui/button.ts'
import { update } from '../../../ui/draw.ts'
import { later } from '../../../ui/later.ts'
import { type App, app, type Trainee } from '../../state.ts'
import { invitation } from '../../team/deputy/invitation.ts'
import { deleteAccountButton } from '../profile/open.ts'
import './stopped.css'

/**
 * Builds the cards that stand in for the app while it can't open: a failed load, a person without
 * a coach, and a self-serve application that is pending, lapsed or being corrected. Each exported
 * card function hands an emblem, a title and its content to one shared frame. The functions return
 * templates and load nothing themselves, so the state they read has to be there before a draw: the
 * starting code loads the former-coach answer before it shows the waiting card. Whether the
 * correction form is open is kept in this module, and so outlasts a redraw.
 */
export interface LoadError {
  failure: Failure
  /** One line about the trainee's token, for support. */
  token: string
}

/** For a failed request, which must not look like a missing row. */
export const loadError = ({ failure, token }: LoadError): TemplateResult =>
  stopped(
    '⚠️',
    'לא הצלחנו לטעון את הנתונים שלך כרגע.',
    html`
    <p class="quiet">תקלה זמנית בטעינה — הנתונים שלך במקום.</p>
    ${
      isTokenError(failure)
        ? html`<button class="button main tall" @click=${press(restartSignIn)}>התחבר מחדש</button>`
        : html`<button class="button main tall" @click=${() => location.reload()}>נסה שוב</button>`
    }
    <small class="quiet"><bdi>${errorLine(failure)}</bdi><br><bdi dir="ltr">${token}</bdi></small>`,
  )

/** Whether this person was a coach whom the platform's owner has removed. */
export const wasCoach = reading((_: App) => sb.rpc('was_coach'))

/**
 * The former-coach answer picks the emblem, the main text and the wording before the support link.
 * Any falsy answer gives the waiting card, so a person is told of a removal only after a positive
 * answer.
 */
export const noCoachYet = (): TemplateResult =>
  stopped(
    wasCoach.of(app) ? '🔒' : '⏳',
    'אזור אישי',
    html`
    ${
      wasCoach.of(app)
        ? html`<p>מנהל המערכת הסיר את חשבון המאמן שלך.</p>`
        : html`
          <p>ממתין לאישור מאמן — צור קשר עם המאמן שלך להפעלת האזור האישי שלך.</p>
          <p class="quiet">נכנסת עם הכתובת <bdi dir="ltr">${app.currentEmail}</bdi>. אם המאמן רשם כתובת אחרת, בקש ממנו לתקן אותה.</p>
          <p class="quiet"><span data-with-link>אין לך מאמן? <a href="/join/">אפשר להתאמן גם לבד</a>.</span> אתה מאמן? <a href="/coaches/">הפלטפורמה למאמנים</a></p>`
    }
    ${
      settings.supportPhone
        ? html`<p class="quiet">${wasCoach.of(app) ? 'יש לך שאלה?' : 'נרשמת ועדיין לא שויכת למאמן?'} ${supportLink()}</p>`
        : nothing
    }
    ${invitation()}
    ${deleteAccountButton()}`,
  )

/**
 * Imported dynamically, which keeps the code of the track choice out of this module's static
 * imports.
 */
const tracks = later(async () => (await import('../../money/renewal/tracks.ts')).tracks)
const correction = later(async () => (await import('./correction.ts')).correction)

/**
 * Lives outside the template function, because the card is built anew at each draw and a local
 * flag would close the form.
 */
const shown = { isCorrecting: false }

/** For somebody whose application isn't approved yet. `showNew` gets the new row after another application. */
export function selfServeRequest(request: Trainee, showNew: (request: Trainee) => void): TemplateResult {
  // Checked before the correction flag, so a request that lapses while its form is open turns into
  // the card for applying again.
  if (hasLapsed(request))
    return stopped(
      '⌛',
      'הבקשה פגה',
      html`<p class="quiet">הבקשה למסלול העצמאי לא אושרה בתוך שלושה ימי עסקים. אפשר לבקש שוב.</p>${tracks(request, showNew)} ${deleteAccountButton()}`,
    )
  if (shown.isCorrecting) {
    // Clears the flag before passing the row on. If `showNew` draws at once, it then finds the
    // form closed.
    const leave = (now: Trainee) => {
      shown.isCorrecting = false
      showNew(now)
    }
    return stopped('⏳', 'תיקון הבקשה', correction(request, leave))
  }
  const { freelancer_plan, phone } = request
  return stopped(
    '⏳',
    'ממתין לאישור',
    html`
    <p class="quiet">הבקשה שלך למסלול העצמאי התקבלה: ${selfServePlan(freelancer_plan).label}${phone ? html`, טלפון <bdi dir="ltr">${phone}</bdi>` : nothing}.</p>
    ${awaitsApproval('שליחת בקשה')}
    <button class="button bare" @click=${() => update(shown, { isCorrecting: true })}>תיקון הבקשה</button>
    ${deleteAccountButton()}`,
  )
}

/**
 * A `const` arrow function isn't usable until this line has run. The cards above may refer to it
 * because they call it when drawn, not while the module loads.
 */
const stopped = (emblem: string, title: string, content: unknown) =>
  html`<div id="stopped" role="alert">${gate(title, html`<div class="stack">${content}</div>`, emblem)}</div>`
