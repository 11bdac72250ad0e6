/** Sets a trainee's password from the form's phone field: the digits of a phone number, or any other text as typed. */
import { withoutDirectionMarks } from '../../../domain/direction-marks.ts'
import { isTooShort } from '../../../domain/password.ts'
import { isPhone, phoneDigits } from '../../../domain/phone.ts'
import { adminCall } from '../../session/session.ts'
import { toast } from '../../ui/toast.ts'
import type { ProfileForm } from './form.ts'

/** `email` is the address with which the trainee signs in, not an unsaved one from the form. */
export async function setClientPassword(form: ProfileForm, email: string): Promise<void> {
  const text = withoutDirectionMarks(form.typed.phone ?? '')
  if (!text) return toast('יש להזין טלפון או סיסמה בשדה', 'err')
  const password = isPhone(text) ? phoneDigits(text) : text
  if (isTooShort(password)) {
    const tooShort = isPhone(text)
      ? 'מספר טלפון קצר מדי (מינימום 6 ספרות)'
      : 'סיסמה קצרה מדי (מינימום 6 תווים)'
    return toast(tooShort, 'err')
  }

  const { error } = await adminCall({ action: 'set_password', email, password })
  if (error) return toast(`שגיאה בהגדרת סיסמה: ${error}`, 'err')
  toast('✓ סיסמה הוגדרה')
  // The phone field is saved and visible, so a password must not stay in it. Restore the phone number.
  if (!isPhone(text)) form.type({ phone: form.stored.phone })
}
