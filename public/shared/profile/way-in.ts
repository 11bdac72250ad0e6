/** How a trainee gets in, for his coach to pass on: his address is enough. */
import { html } from 'lit-html'
import { settings } from '../../settings.ts'

const site = settings.siteUrl || globalThis.location?.origin

export const wayIn = html`
  המתאמן נכנס ב־<a href=${`${site}/login/`} target="_blank" rel="noopener"><bdi dir="ltr">${site?.replace(/^https?:\/\//, '')}</bdi></a>
  עם כתובת המייל שלו בלבד: קישור כניסה נשלח אליה.`
