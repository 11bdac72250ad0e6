/** The application for a plan without a coach: the first one, or a correction of one that the owner hasn't answered. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { isAddress, storedAddress } from '../../../domain/address.ts'
import { isWholeNumber } from '../../../domain/phone.ts'
import { selfServePlan, selfServeTermsVersion } from '../../../domain/self-serve.ts'
import { sb } from '../../backend.ts'
import { errorText } from '../../rows/answers.ts'
import { press } from '../../ui/button.ts'
import { update } from '../../ui/draw.ts'
import { bindInput, textField } from '../../ui/field.ts'
import { type ChosenTrack, MUST_AGREE, termsField, trackField } from './track.ts'

/**
 * The form's state, changed in place by its fields and by `apply`. The caller must pass the same
 * object at each redraw, or the input is lost.
 */
export interface Application extends ChosenTrack {
  name: string
  email: string
  phone: string
  /**
   * The one message shown above the button. Null hides it.
   */
  mistake: string | null
}

interface Applicant {
  name: string | null
  email: string
  phone: string | null
  freelancer_plan: string | null
}

/**
 * Missing fields become empty strings, so `{}` gives a blank form. The agreement isn't taken over
 * from an earlier application: someone correcting theirs has to accept the terms again.
 */
export const applicationOf = ({ name, email, phone, freelancer_plan }: Partial<Applicant>): Application => ({
  plan: selfServePlan(freelancer_plan).key,
  agrees: false,
  name: name ?? '',
  email: email ?? '',
  phone: phone ?? '',
  mistake: null,
})

/** `isKnown`: the person is signed in with the address, so the form doesn't ask for it. `sent` runs once it is stored. */
export function applicationForm(
  application: Application,
  { isKnown = false, button, sent }: { isKnown?: boolean; button: string; sent(): unknown },
): TemplateResult {
  // Any input clears the message of the last attempt. `change` is spread last, so its own values
  // win.
  const type = (change: Partial<Application>): void => update(application, { mistake: null, ...change })
  return html`
    <form class="stack" novalidate @submit=${press(() => apply(application, sent))}>
      ${trackField(application, type)}
      ${textField({ label: 'שם מלא', autocomplete: 'name', maxLength: 80, ...bindInput(application, 'name', type) })}
      ${
        isKnown
          ? nothing
          : textField({
              label: 'מייל',
              type: 'email',
              autocomplete: 'email',
              maxLength: 200,
              ...bindInput(application, 'email', type),
            })
      }
      ${textField({
        label: 'טלפון',
        type: 'tel',
        autocomplete: 'tel',
        maxLength: 30,
        ...bindInput(application, 'phone', type),
      })}
      ${termsField(application, type)}
      ${application.mistake ? html`<p class="tone bad" role="alert">${application.mistake}</p>` : nothing}
      <button class="button main tall">${button}</button>
    </form>`
}

/**
 * Checks the fields in order and stops at the first mistake: with no name and no agreement, only
 * the name is reported. The form is `novalidate`, so the browser doesn't check them first.
 */
async function apply(application: Application, sent: () => unknown): Promise<void> {
  const { name, phone, agrees, plan } = application
  // Also checked when `isKnown` hides the field, so the caller must then have filled in the
  // address. Otherwise the user is refused over a field they can't see.
  const email = storedAddress(application.email)
  const refuse = (mistake: string) => update(application, { mistake })
  if (!name.trim()) return refuse('יש למלא שם')
  if (!isAddress(email)) return refuse('כתובת המייל אינה תקינה')
  if (!isWholeNumber(phone)) return refuse('מספר הטלפון אינו תקין')
  if (!agrees) return refuse(MUST_AGREE)
  // The terms version is derived from the plan, just as `termsField` does for display. Because
  // choosing a plan resets `agrees`, the version stored is that of the plan whose terms were
  // accepted.
  const { error } = await sb.rpc('request_freelancer', {
    p_name: name.trim(),
    p_email: email,
    p_phone: phone.trim(),
    p_waiver_version: selfServeTermsVersion(plan),
    p_plan: plan,
  })
  // An error from the server appears in the same place as a failed check. The input stays, and
  // `sent` doesn't run.
  if (error) return refuse(errorText(error))
  await sent()
}
