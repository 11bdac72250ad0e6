/** How a trainee gets in. Nothing is mailed when they are added, so the coach passes it on. */
import { html } from 'lit-html'
import { settings } from '../../settings.ts'

const site = settings.siteUrl || globalThis.location?.origin
const shownSite = site?.replace(/^https?:\/\//, '')

export const wayIn = html`
  המתאמן נכנס ב־<a href=${`${site}/login/`} target="_blank" rel="noopener"><bdi dir="ltr">${shownSite}</bdi></a>:
  הוא כותב שם את המייל שלו ומקבל אליו קישור כניסה.`

/** For the notice right after somebody was added. The address is isolated, or its dots would jump. */
export const TELL_THEM = `ספר לו להיכנס ב-\u2066${shownSite}\u2069 ולבקש קישור למייל`
