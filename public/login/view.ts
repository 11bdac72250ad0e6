/** Renders the sign-in card below its header. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { checkField, textField } from '../ui/field.ts'
import { loading } from '../ui/loading.ts'
import { tabs } from '../ui/tabs.ts'

export type Mode = 'password' | 'magic'

export interface SignIn {
  mode: Mode
  /** Ready for input; asking the server; the link was sent; signed in and moving on. */
  stage: 'open' | 'busy' | 'sent' | 'leaving'
  error: string | null
  /** The password was refused, so the page offers a link by mail, which needs none. */
  isRefused: boolean
  done: string | null
  /** Stay signed in after the browser is closed. */
  remember: boolean
  setMode(mode: Mode): void
  setRemember(remember: boolean): void
  submit(): void
  /** Sends a link to the address in the field. */
  sendInstead(): void
}

const words = {
  password: { button: 'כניסה', busy: 'נכנס...', hint: 'הסיסמה הוגדרה עבורך על ידי המאמן.' },
  magic: { button: 'שלח קישור כניסה', busy: 'שולח...', hint: 'ישלח אליך קישור כניסה ישירות לאימייל.' },
}

export const signIn = (page: SignIn): TemplateResult =>
  page.stage === 'leaving'
    ? loading('נכנסים...')
    : html`
  <p class="said err" role="alert">${page.error ?? nothing}</p>
  ${page.isRefused ? html`<button class="button wide instead" @click=${page.sendInstead}>אין סיסמה? שלח לי קישור כניסה למייל</button>` : nothing}
  <p class="said ok" role="status">${page.done ?? nothing}</p>
  ${form(page)}
  ${page.stage === 'sent' ? html`<button class="button bare again" @click=${() => location.reload()}>שליחה לכתובת אחרת</button>` : nothing}
  <nav class="links">חדש כאן? <a href="/coaches/">למאמנים</a><a href="/join/">למתאמנים בלי מאמן</a></nav>
  <nav class="links"><a href="/privacy/">מדיניות פרטיות</a><a href="/terms/">תנאי שימוש</a></nav>`

const form = ({ mode, stage, remember, setMode, setRemember, submit }: SignIn) => html`
  <form
    novalidate class=${stage} ?inert=${stage === 'sent'}
    @submit=${(event: Event) => {
      event.preventDefault()
      submit()
    }}
  >
    ${tabs({
      label: 'דרך הכניסה',
      chosen: mode,
      choices: [
        ['password', 'סיסמה'],
        ['magic', 'קישור למייל'],
      ],
      choose: setMode,
    })}
    ${textField({ label: 'כתובת אימייל', name: 'email', type: 'email', autocomplete: 'username' })}
    <div class="by-password" ?hidden=${mode !== 'password'}>
      ${textField({ label: 'סיסמה', name: 'password', type: 'password', placeholder: 'הכנס סיסמה', autocomplete: 'current-password' })}
      ${checkField({ label: 'השאר אותי מחובר', value: remember, change: setRemember })}
    </div>
    <button class="button main tall" ?disabled=${stage === 'busy'} aria-busy=${stage === 'busy'}>
      ${stage === 'busy' ? words[mode].busy : words[mode].button}
    </button>
    <p class="hint">${words[mode].hint}</p>
  </form>`
