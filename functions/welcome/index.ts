/**
 * Mails people what the platform's owner has decided about their request. They may read it days later, so the button
 * leads to the sign-in page, where they ask for a link, and not to a link that expires.
 */
import { storedAddress } from '../../domain/address.ts'
import { lookUp } from '../../domain/json.ts'
import { letter } from '../../domain/letter.ts'
import { FunctionError, type ServerFunction, text } from '../function.ts'

const LET_IN = {
  subject: 'אפשר להיכנס',
  next: 'נכנסים עם המייל הזה, בלי סיסמה.',
  button: 'כניסה',
  path: '/login/#link',
  smallPrint: 'בדף הכניסה מבקשים קישור, והוא מגיע לכאן מיד.',
}

/** `happened` is the first sentence, up to the site's name. */
const NEWS: Readonly<Record<string, typeof LET_IN & { happened: string }>> = {
  coach: { ...LET_IN, happened: 'פתחנו לך פאנל מאמן ב-' },
  'self-serve': { ...LET_IN, happened: 'אישרנו את המסלול העצמאי שלך ב-' },
  refused: {
    subject: 'ההרשמה שלך כמאמן',
    happened: 'לא אישרנו את ההרשמה שלך כמאמן ב-',
    next: 'רצית להתאמן? אפשר להצטרף כמתאמן.',
    button: 'הצטרפות כמתאמן',
    path: '/join/',
    smallPrint: 'קיבלת את המייל הזה כי נרשמת כמאמן.',
  },
}

export default {
  admits: 'signed-in',
  async answer({ caller, body, outside, settings: { adminEmail, siteUrl } }) {
    if (caller !== adminEmail) throw new FunctionError(403, 'forbidden')
    const news = lookUp(NEWS, text(body.as))
    const to = storedAddress(text(body.email))
    if (!news || !to) throw new FunctionError(400, 'bad input')
    const { subject, path, ...words } = news
    const html = letter({ ...words, siteUrl, link: siteUrl + path })
    const sent = await outside.mail({ to, subject, html })
    if (!sent.ok) throw new FunctionError(502, 'המייל לא נשלח')
    return { ok: true }
  },
} satisfies ServerFunction
