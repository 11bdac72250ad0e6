/** Asks people with a past here whether they want the coach who added them. Until then, the coach sees nothing. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Procedures } from '../../../../backend/client/client.ts'
import { chatLink, internationalPhone } from '../../../../domain/phone.ts'
import { sb } from '../../../backend.ts'
import { gate } from '../../../brand/gate.ts'
import { succeeded } from '../../../rows/answers.ts'
import { reading } from '../../../rows/reading.ts'
import { sendProof } from '../../../session/proof.ts'
import { supportLink } from '../../../shared/support-link.ts'
import { tell } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { changed } from '../../../ui/draw.ts'
import { deleteAccountButton } from '../../app/profile/open.ts'
import { ownCoachRow } from '../../coach.ts'
import { type App, app } from '../../state.ts'

type Asking = Procedures['coach_who_asks']['result'][number]

const whoAsks = reading((_: App) => sb.rpc('coach_who_asks'))

export const loadQuestion = (): Promise<unknown> => whoAsks.load(app)

/** Whether the person said yes, but first has to sign in by a mailed link. */
let needsLink = false

/**
 * Only the first coach in the list is asked about. If several ask, the next one comes up after the
 * page has reloaded with a fresh list. With an empty list the gate has no content.
 */
export const coachQuestion = (): TemplateResult =>
  gate(
    needsLink ? 'עוד צעד אחד' : 'יש לך מאמן חדש?',
    whoAsks.view(app, 'השאלה לא נטענה', ([coach]) =>
      coach ? (needsLink ? proof() : question(coach)) : nothing,
    ),
    needsLink ? '📬' : '🤝',
  )

/**
 * The warning about the password stands beside the buttons only if `ends_key` is set, so that it
 * is read before the answer. The last line offers a way on without answering: the coach panel for
 * somebody with a coach row, otherwise deleting the account.
 */
const question = (coach: Asking) => html`
  <div class="stack">
    <p><b><bdi>${coach.name}</bdi></b> (<bdi dir="ltr">${coach.email}</bdi>) רוצה לאמן אותך.</p>
    <p>אם תענה "כן", המאמן החדש יראה את כל מה שרשמת כאן עד היום ומה שתרשום מעכשיו: אימונים, אוכל, משקלים, מדידות, צ׳ק-אינים, כאבים ופציעות.</p>
    <p class="quiet">מה שנשאר רק אצלך: תמונות והצהרות בריאות מלפני כן, והצ׳אט עם מאמנים קודמים.</p>
    ${coach.ends_key ? html`<p class="quiet">${nextKey(coach)} ${writeTo(coach)}</p>` : nothing}
    <div class="buttons">
      <button class="button" @click=${press(() => answer(coach, false))}>לא</button>
      <button class="button main" @click=${press(() => answer(coach, true))}>כן</button>
    </div>
    ${ownCoachRow.of(app) ? html`<a class="button bare" href="/coach/">לפאנל המאמן</a>` : deleteAccountButton()}
  </div>`

/**
 * Used twice: in the question as a warning, and after a yes as the instruction for what to do
 * next.
 */
const nextKey = ({ name }: Asking) =>
  `הסיסמה שלך נקבעה אצל מאמן קודם, ואחרי "כן" היא תפסיק לעבוד. בקש סיסמה חדשה מהמאמן החדש, ${name}, או היכנס בקישור למייל.`

const writeTo = ({ phone }: Asking) =>
  phone
    ? html`<a href=${chatLink(internationalPhone(phone))} target="_blank" rel="noopener">כתוב למאמן</a>`
    : nothing

/**
 * The link goes to the address of the current session, not to one typed in, so it proves access to
 * that very mailbox.
 */
const proof = () => html`
  <div class="stack">
    <p>כדי שרק אתה תוכל לאשר, היכנס פעם אחת דרך קישור למייל <bdi dir="ltr">${app.currentEmail}</bdi>.</p>
    <button class="button main tall" @click=${press(() => sendProof(app.currentEmail))}>שלח קישור כניסה</button>
    <p class="quiet">אין לך גישה למייל הזה? מנהל המערכת יכול לאשר במקומך. ${supportLink()}</p>
  </div>`

/**
 * The procedure's answer decides what follows: a proof by mail, a message, the login page, or a
 * plain reload. Both buttons come through here and differ only in `agrees`.
 */
async function answer(coach: Asking, agrees: boolean): Promise<void> {
  const answered = await sb.rpc('answer_coach', { p_coach: coach.email!, p_agrees: agrees })
  // After a failure the question stays on the screen, and the person can press again.
  if (!succeeded(answered)) return
  const { data } = answered
  if (data === 'unproved') {
    // Nothing is stored on this path. The flag lives only in this page's memory and turns the gate
    // from the question to the mail step, so a reload starts again with the question.
    needsLink = true
    return changed()
  }
  if (data === 'kept')
    return tell(`${coach.name} לא רואה שום דבר שלך
רשומים אצלו תשלומים שלך, ולכן השם שלך נשאר ברשימה שלו. כדי לצאת ממנה, פנה אליו או למנהל המערכת.`)
  // The message has to be awaited, because the redirect would otherwise wipe it off before it is
  // read. It repeats how to get a new password, since the old one stops working with this yes.
  if (data === 'agreed' && coach.ends_key) {
    await tell(`אישרת את ${coach.name}
${nextKey(coach)}`)
    // `replace` keeps this page out of the browser's history, so the back button does not return
    // to a question already answered.
    return location.replace('/login/')
  }
  // Reloading drops everything read before the answer, including the list of coaches who ask.
  location.reload() // also if the coach no longer asks
}
