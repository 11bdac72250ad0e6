/** Explains how new people get in. Trainees get no email when added, so the coach must tell them. */
import { html, type TemplateResult } from 'lit-html'
import { settings } from '../../settings.ts'

const site = settings.siteUrl || globalThis.location?.origin
const shown = (path: string) => `${site}${path}`.replace(/^https?:\/\//, '')

/** A link to a page of this site, written out so that it can also be told or copied. */
export const siteLink = (path: string): TemplateResult =>
  html`<a href=${site + path} target="_blank" rel="noopener"><bdi dir="ltr">${shown(path)}</bdi></a>`

/** The sign-in page, open at the mailed link: new people have no password. */
const ENTRANCE = '/login/#link'

export const signInHelp = html`
  המתאמן נכנס ב־${siteLink(ENTRANCE)}:
  הוא כותב שם את המייל שלו ומקבל אליו קישור כניסה.`

/** Shown right after somebody was added. Direction marks isolate the address: without them its dots would move. */
export const TELL_THEM = `מסור את כתובת הכניסה: \u2066${shown(ENTRANCE)}\u2069 — שם מבקשים קישור למייל`
