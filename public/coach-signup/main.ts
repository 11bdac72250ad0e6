/**
 * A coach signs up: confirms their address with a link sent by mail, fills in their details, and waits for approval.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { isAddress, storedAddress } from '../../domain/address.ts'
import { isWholeNumber } from '../../domain/phone.ts'
import { sb } from '../backend.ts'
import { gate } from '../brand/gate.ts'
import { errorText, isThereAlready } from '../rows/answers.ts'
import { cameByLink, linkProblem } from '../session/link.ts'
import { press } from '../ui/button.ts'
import { draw, drawnBy, redraw, update } from '../ui/draw.ts'
import { bindInput, textField } from '../ui/field.ts'
import { loading } from '../ui/loading.ts'

/**
 * `arriving` lasts until the first news about the session. Without one, the way leads from
 * `address` to `mailed`; with one, to `person`. Both later steps have a button back to `address`.
 */
type Step = 'arriving' | 'address' | 'mailed' | 'person'

/**
 * `email` is what is typed, `me` what the session confirmed; only `me` is stored with the coach.
 * The referral code is prefilled from the page's address.
 */
const page = {
  step: 'arriving' as Step,
  /** The confirmed address, under which the coach is signed in. */
  me: '',
  email: '',
  name: '',
  phone: '',
  code: new URLSearchParams(location.search).get('code') ?? '',
  mistake: null as string | null,
}

/**
 * Clears the last mistake with each change, unless the change brings its own. A message must
 * therefore be part of the last `show`, or the next one wipes it.
 */
const show = (change: Partial<typeof page>): void => update(page, { mistake: null, ...change })

/**
 * Functions rather than finished templates, so that only the current step is built, from the
 * values `page` holds at that moment.
 */
const steps: Readonly<Record<Step, () => unknown>> = {
  arriving: () => loading(),
  address,
  mailed: () => html`
    <div class="stack" role="status">
      <p>✓ שלחנו קישור אל <bdi dir="ltr">${page.email}</bdi>.</p>
      <p class="quiet">פתח אותו במכשיר הזה, והמשך מכאן.</p>
      <button class="button bare" @click=${() => show({ step: 'address' })}>שליחה לכתובת אחרת</button>
    </div>`,
  person,
}

const mistake = () => (page.mistake ? html`<p class="tone bad" role="alert">${page.mistake}</p>` : nothing)

/**
 * `novalidate` turns off the browser's own checks, so that a wrong address reaches `sendLink` and
 * gets its message here.
 */
function address(): TemplateResult {
  return html`
    <form class="stack" novalidate @submit=${press(sendLink)}>
      <p class="quiet">פאנל אחד לכל המתאמנים שלך: תוכניות, תפריטים, מעקב, צ׳אט ותשלומים.</p>
      ${textField({
        label: 'מייל',
        type: 'email',
        autocomplete: 'email',
        maxLength: 200,
        ...bindInput(page, 'email', show),
      })}
      ${mistake()}
      <button class="button main tall">המשך</button>
      <small class="quiet">תקבל קישור למייל, כדי שנדע שהכתובת שלך.</small>
    </form>`
}

async function sendLink(): Promise<void> {
  // Checks and sends the stored form of the address, and keeps it in `page` after success, so the
  // next step shows exactly where the link went.
  const email = storedAddress(page.email)
  if (!isAddress(email)) return show({ mistake: 'כתובת המייל אינה תקינה' })
  // The link leads back to this page without its fragment but with its query, so a referral code
  // in `?code=` survives the way through the mailbox.
  const { error } = await sb.auth.sendLink(email, location.href.replace(/#.*/, ''))
  if (error) show({ mistake: errorText(error) })
  else show({ step: 'mailed', email })
}

/**
 * The confirmed address is shown as text and not as a field, because `signUp` stores it as it is.
 */
function person(): TemplateResult {
  return html`
    <form class="stack" novalidate @submit=${press(signUp)}>
      <p class="row wrap">
        <span class="quiet">✓ <bdi dir="ltr">${page.me}</bdi></span>
        <button type="button" class="button bare small" @click=${() => show({ step: 'address' })}>כתובת אחרת</button>
      </p>
      ${textField({ label: 'שם מלא / שם עסק', autocomplete: 'name', maxLength: 60, ...bindInput(page, 'name', show) })}
      ${textField({
        label: 'טלפון',
        type: 'tel',
        autocomplete: 'tel',
        maxLength: 20,
        ...bindInput(page, 'phone', show),
      })}
      ${textField({ label: 'קוד הפניה (לא חובה)', maxLength: 20, ...bindInput(page, 'code', show) })}
      ${mistake()}
      <button class="button main tall">הרשמה</button>
    </form>`
}

/** Stores the coach as pending. From then on, the panel tells them that they are waiting. */
async function signUp(): Promise<void> {
  // Trimmed before the check, so a name of spaces counts as empty.
  const name = page.name.trim()
  if (!name) return show({ mistake: 'יש להזין שם' })
  if (!isWholeNumber(page.phone)) return show({ mistake: 'מספר הטלפון אינו תקין' })
  // The referral code is stored in upper case, " ab12 " as "AB12", and a blank one as null.
  const { error } = await sb.from('coaches').insert({
    email: page.me,
    name,
    phone: page.phone.trim(),
    role: 'pending',
    referred_by_code: page.code.trim().toUpperCase() || null,
  })
  // The coach is already stored, by a press whose answer got lost or long ago. Either way, the panel comes next.
  if (!error || isThereAlready(error)) return location.assign('/coach/')
  show({ mistake: errorText(error) })
}

// Decides the step from the session, at the start and after each later change.
sb.auth.onChange(async (event, session) => {
  if (!session) {
    // Someone who waits for the mail stays on that step; everyone else without a session gets the
    // form for the address.
    show({ step: page.step === 'mailed' ? 'mailed' : 'address' })
    // Comes after the step is shown, because that clears the mistake. Only the first event counts,
    // so a later sign-out doesn't blame the link.
    if (event === 'initial' && cameByLink) show({ mistake: linkProblem() })
    return
  }
  const { email } = session
  const { data } = await sb.from('coaches').select('email').eq('email', email).maybeOne()
  // `replace` keeps this page out of the history; otherwise the back button would return here and
  // be sent on again.
  if (data) return location.replace('/coach/')
  show({ step: 'person', me: email })
})

// Looks the step up at each drawing, so changing `page.step` through `show` is enough to switch
// forms.
drawnBy(() => draw('page', gate('הרשמת מאמנים', steps[page.step](), '🏋️')))
redraw()
