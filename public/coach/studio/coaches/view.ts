/** The tab for the studio's coaches, with a form to add one. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { localPart } from '../../../../domain/address.ts'
import { counted } from '../../../../domain/numbers.ts'
import { press } from '../../../ui/button.ts'
import { bindInput, textField } from '../../../ui/field.ts'
import { foldCard } from '../../../ui/fold.ts'
import { listRow } from '../../../ui/list-row.ts'
import { empty } from '../../../ui/loading.ts'
import { studio, studioCoaches } from '../studio.ts'
import { adding, createStudioCoach, removeStudioCoach, setStudioCoachPassword, work } from './coaches.ts'

/**
 * The list and the message about failed hours are drawn only once the coaches have loaded. The
 * form stands outside that view, so `newCoach` has to check for the list itself.
 */
export const coachesView = (): TemplateResult => html`
  <section class="card">
    <h2>👥 המאמנים שלי</h2>
    <p class="quiet">אתה יוצר לכל מאמן שם משתמש וסיסמה — הוא נכנס עם הפרטים האלה ומשבץ ליומן.</p>
    ${studioCoaches.view(studio, 'רשימת המאמנים לא נטענה', (coaches) => [
      coaches.length
        ? html`<ul class="list">${coaches.map(({ coach_email }) => row(coach_email))}</ul>`
        : empty({ icon: '👥', text: 'אין מאמנים בסטודיו עדיין' }),
      work.failure(studio) ? work.view(studio, 'השעות לא נטענו', () => nothing) : nothing,
    ])}
  </section>
  ${newCoach()}`

/** Renders the form for a new coach. It starts open in a studio without coaches. */
function newCoach(): unknown {
  // Undefined until the list has loaded.
  const coaches = studioCoaches.of(studio)
  const line = { id: 'studio-coach', icon: '➕', title: 'מאמן חדש', startsOpen: !coaches?.length, body: form }
  // Nothing is drawn before the list is known. Otherwise `!coaches?.length` would be true for a
  // list still loading, and the form would start open in a studio that has coaches.
  return coaches ? foldCard(line) : nothing
}

/**
 * Names and hours come from the same reading. Until it arrives, the title is the part of the email
 * before the @ and the hours are a dash. The title uses `||` and not `??`, so that a name made
 * only of spaces, empty once trimmed, also falls back to the email. A coach without an entry in
 * `hours` has 0.
 */
function row(email: string): TemplateResult {
  const read = work.of(studio)
  return listRow({
    title: html`<bdi>${read?.names.get(email)?.trim() || localPart(email)}</bdi>`,
    note: html`<bdi dir="ltr">${email}</bdi><br>🕐 ${read ? counted(read.hours.get(email) ?? 0, 'שעה אחת שובצה', 'שעות שובצו') : '— שעות שובצו'} החודש`,
    actions: html`
      <button class="button" @click=${press(() => setStudioCoachPassword(email))}>🔑 סיסמה</button>
      <button class="button bare" @click=${press(() => removeStudioCoach(email))}>הסר</button>`,
  })
}

/**
 * The fields write straight into `adding`, and `createStudioCoach` reads the values from there, so
 * nothing is passed on submit. Each name given to `bindInput` must therefore be a key of that
 * object.
 */
function form(): TemplateResult {
  return html`
    <form class="stack" novalidate autocomplete="off" @submit=${press(createStudioCoach)}>
      ${textField({ label: 'שם המאמן', maxLength: 60, ...bindInput(adding, 'name') })}
      ${textField({ label: 'מייל (שם משתמש)', type: 'email', ...bindInput(adding, 'email') })}
      ${textField({ label: 'סיסמה (6+ תווים)', type: 'password', autocomplete: 'new-password', ...bindInput(adding, 'password') })}
      <button class="button">+ צור מאמן</button>
    </form>`
}
