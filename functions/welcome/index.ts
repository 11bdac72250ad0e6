/**
 * Tells people by mail that the platform's owner has let them in. They may read it days later, so the button leads to
 * the sign-in page, where they ask for a link, and not to a link that expires.
 */
import { storedAddress } from '../../domain/address.ts'
import { letter } from '../../domain/letter.ts'
import { FunctionError, type ServerFunction, text } from '../function.ts'

/** What happened, up to the site's name. */
const NEWS: Readonly<Record<string, string>> = {
  coach: 'פתחנו לך פאנל מאמן ב-',
  'self-serve': 'אישרנו את המסלול העצמאי שלך ב-',
}

export default {
  admits: 'signed-in',
  async answer({ caller, body, outside, settings: { adminEmail, siteUrl } }) {
    if (caller !== adminEmail) throw new FunctionError(403, 'forbidden')
    const happened = Object.hasOwn(NEWS, text(body.as)) && NEWS[text(body.as)]
    const to = storedAddress(text(body.email))
    if (!happened || !to) throw new FunctionError(400, 'bad input')
    const html = letter({
      happened,
      siteUrl,
      next: 'נכנסים עם המייל הזה, בלי סיסמה.',
      button: 'כניסה',
      link: `${siteUrl}/login/#link`,
      smallPrint: 'בדף הכניסה מבקשים קישור, והוא מגיע לכאן מיד.',
    })
    const sent = await outside.mail({ to, subject: 'אפשר להיכנס', html })
    if (!sent.ok) throw new FunctionError(502, 'המייל לא נשלח')
    return { ok: true }
  },
} satisfies ServerFunction
