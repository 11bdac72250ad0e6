/** Covers the page after the user's session was ended from elsewhere, until they sign in again. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { sb } from '../backend.ts'
import { gate } from '../brand/gate.ts'
import { press } from '../ui/button.ts'
import { openDialog } from '../ui/dialog.ts'
import { bindInput, textField } from '../ui/field.ts'
import { isRefusal, signInError } from './entering.ts'
import './sign-in-again.css'

/** `leave` is called when somebody else wants to sign in: the page and its unsaved input are then discarded. */
export function signInAgain(email: string, leave: () => unknown): void {
  // `isSent` is never set back, and `view` tests it before `isRefused`: once a link has gone out,
  // the notice stays in place of the button, even after another wrong password.
  const form = { password: '', problem: null as string | null, isRefused: false, isSent: false }
  const show = (change: Partial<typeof form>) => {
    Object.assign(form, change)
    dialog.draw(view())
  }

  async function enter(): Promise<void> {
    if (!form.password) return show({ problem: 'יש למלא סיסמה' })
    const { error } = await sb.auth.signIn(email, form.password)
    // Success changes nothing here; the session listener at the end closes the dialog. A plain 400
    // shows the wrong-password text and offers the link, while 429 or 0 shows another message and
    // withdraws the offer.
    if (error) show({ problem: signInError(error, 'הסיסמה שגויה'), isRefused: isRefusal(error) })
  }

  async function sendLink(): Promise<void> {
    // The part after "#" is cut off because that is where a sign-in link carries its own
    // `sb-link=`.
    const { error } = await sb.auth.sendLink(email, location.href.replace(/#.*/, ''))
    // `isRefused` is left as it was, so the button stays for another try.
    if (error) show({ problem: signInError(error, 'שגיאה בשליחה. נסה שוב.') })
    else show({ problem: null, isSent: true })
  }

  const view = (): TemplateResult =>
    gate(
      'צריך להיכנס שוב',
      html`
        <form class="stack" novalidate @submit=${press(enter)}>
          <p class="quiet">יצאת מהחשבון דרך מכשיר אחר, הסיסמה הוחלפה, או שעברת למאמן חדש. מה שכתבת כאן מחכה לך.</p>
          <p class="quiet">כתובת המייל שלך הוחלפה? בחר "כניסה לחשבון אחר" והיכנס עם החדשה.</p>
          ${textField({ label: 'כתובת אימייל', type: 'email', value: email, autocomplete: 'username', disabled: true })}
          ${textField({
            label: 'סיסמה',
            type: 'password',
            autocomplete: 'current-password',
            autofocus: true,
            error: form.problem,
            ...bindInput(form, 'password'),
          })}
          <button class="button main tall">כניסה</button>
          ${
            form.isSent
              ? html`<p class="tone good" role="status">✓ קישור נשלח! פתח אותו בדפדפן הזה וחזור לכאן.</p>`
              : form.isRefused
                ? html`<button type="button" class="button" @click=${press(sendLink)}>אין סיסמה? שלח לי קישור כניסה למייל</button>`
                : nothing
          }
          <button type="button" class="button bare" @click=${press(leave)}>כניסה לחשבון אחר</button>
        </form>`,
      '🔒',
    )

  // `view()` is drawn once before `dialog` exists. `show` uses `dialog`, so it may run only from
  // the form's handlers, after this line.
  const dialog = openDialog({ label: 'צריך להיכנס שוב', kind: 'signed-out', mayClose: () => false }, view())
  // Signing in by password, or by the link in another tab, ends up here alike. Only a session of
  // the same address uncovers the page; none, or somebody else's, leaves it covered. Listening
  // stops before closing, so that a later change can't close it twice.
  const end = sb.auth.onChange((_event, session) => {
    if (session?.email !== email) return
    end()
    void dialog.close()
  })
}
