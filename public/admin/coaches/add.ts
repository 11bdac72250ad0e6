/** Lets the owner add a coach, who then signs in with a link sent by mail. */
import { html, type TemplateResult } from 'lit-html'
import { isAddress, storedAddress } from '../../../domain/address.ts'
import { sb } from '../../backend.ts'
import { isThereAlready } from '../../rows/answers.ts'
import { once } from '../../rows/once.ts'
import { siteLink, TELL_THEM } from '../../shared/profile/sign-in-help.ts'
import { press } from '../../ui/button.ts'
import type { Dialog } from '../../ui/dialog.ts'
import { update } from '../../ui/draw.ts'
import { bindChange, bindInput, formEnd, selectField, textField } from '../../ui/field.ts'
import { openSheet } from '../../ui/sheet.ts'
import { toast } from '../../ui/toast.ts'
import { coaches, wholePage } from '../people.ts'
import { welcome } from '../welcome.ts'
import { ROLES } from './roles.ts'

/** Tells the owner of a new platform how its first coaches get in. */
export const noCoachYet = html`
  <p><b>אין מאמנים עדיין</b></p>
  <p class="quiet">
    <span data-with-link>מאמנים נרשמים ב־${siteLink('/coach-signup/')} ומחכים כאן לאישור שלך.</span>
    אפשר גם להוסיף מאמן בעצמך.
  </p>`

/**
 * The studio owner's role is missing on purpose: a studio and tokens come with it through
 * set_coach_role, and this form only inserts a row.
 */
const OFFERED = ['regular', 'senior', 'admin'] as const

export function openAddCoachModal(): void {
  const draft = { name: '', email: '', role: 'regular' as string, mistake: '', isAdding: false }
  // Every change wipes the last mistake unless it brings one of its own, so a message disappears
  // as soon as the owner types again.
  const type = (change: Partial<typeof draft>) => update(draft, { mistake: '', ...change })
  const add = async () => {
    const name = draft.name.trim()
    // Checks and saves the same stored form of the address, so what passed the check is what the
    // row holds.
    const email = storedAddress(draft.email)
    if (!name || !email) return type({ mistake: 'יש למלא שם ואימייל' })
    if (!isAddress(email)) return type({ mistake: 'כתובת המייל אינה תקינה' })
    // From here until the answer arrives, mayClose refuses to close the sheet, and the form shows
    // that it is busy.
    type({ isAdding: true })
    const row = { name, email, role: draft.role }
    const { error } = await once(sb.from('coaches').insert(row))
    // Has to come before the sheet is closed, because mayClose answers false while this is set. It
    // also has to come before the mistake is set, because it clears that field.
    type({ isAdding: false })
    if (error) return type({ mistake: isThereAlready(error) ? 'המייל הזה כבר רשום כמאמן' : error.message })
    await sheet.close()
    toast(`${name} נוסף כמאמן ✓ · ${TELL_THEM}`, 'ok', { seconds: 8 })
    // Not awaited: the coach exists by now, and the list shouldn't wait for the mail.
    void welcome('coach', { email, name })
    await coaches.load(wholePage)
  }
  // `add` uses `sheet` although it is declared above it. That works because `add` runs only on
  // submit, when `sheet` already has its value.
  const sheet: Dialog = openSheet(
    { title: 'הוסף מאמן', mayClose: () => !draft.isAdding },
    (): TemplateResult => html`
      <form class="stack" novalidate @submit=${press(add)}>
        ${textField({ label: 'שם מלא', maxLength: 60, autofocus: true, ...bindInput(draft, 'name', type) })}
        ${textField({ label: 'אימייל', type: 'email', maxLength: 120, ...bindInput(draft, 'email', type) })}
        ${selectField({
          label: 'דרגה',
          choices: OFFERED.map((role) => [role as string, ROLES[role]] as const),
          ...bindChange(draft, 'role', type),
        })}
        ${formEnd(() => sheet.close(), 'הוסף', draft.mistake, draft.isAdding && 'מוסיף...')}
      </form>`,
  )
}
