/** Explains to the coach how a new trainee signs in. Trainees get no email when added, so the coach must tell them. */
import { html } from 'lit-html'
import { settings } from '../../settings.ts'

const site = settings.siteUrl || globalThis.location?.origin
const shownSite = site?.replace(/^https?:\/\//, '')

export const signInHelp = html`
  המתאמן נכנס ב־<a href=${`${site}/login/`} target="_blank" rel="noopener"><bdi dir="ltr">${shownSite}</bdi></a>:
  הוא כותב שם את המייל שלו ומקבל אליו קישור כניסה.`

/** Shown right after a trainee was added. Direction marks isolate the address: without them its dots would move. */
export const TELL_THEM = `ספר לו להיכנס ב-\u2066${shownSite}\u2069 ולבקש קישור למייל`
