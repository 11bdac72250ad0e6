/** Settings with which the server runs, but people would be turned away: the operator hears of them at start. */
import type { Settings } from './settings.ts'

/**
 * Returns one sentence for each doubt, or an empty list. Malformed addresses are reported in
 * development too, but what is merely unset is reported in production only.
 */
export function doubtsAbout(settings: Settings): string[] {
  const { siteUrl, returnOrigins, adminEmail, development, outside } = settings
  const doubts: string[] = []
  if (!isSite(siteUrl)) {
    // `new URL` in the next branch can't throw, because `isSite` has already parsed the address.
    doubts.push(`SITE_URL is not an address like https://coaching.example: ${siteUrl}`)
  } else if (!development && /^(localhost|127\.|\[::1\])/.test(new URL(siteUrl).hostname)) {
    doubts.push('SITE_URL is not set: sign-in links lead to this machine alone')
  }
  for (const origin of returnOrigins.filter((origin) => !URL.canParse(origin))) {
    doubts.push(`RETURN_ORIGINS holds what is no address: ${origin}`)
  }
  if (adminEmail && !ADDRESS.test(adminEmail)) doubts.push(`ADMIN_EMAIL is not an address: ${adminEmail}`)
  if (development) return doubts

  if (!adminEmail) doubts.push('ADMIN_EMAIL is not set: the platform has no owner')
  if (!outside.mailKey) doubts.push('RESEND_API_KEY is not set: nobody can sign in by a link')
  // Takes the address from between the angle brackets. Text without brackets stays as it is, so a
  // bare address passes and `Coaching` fails.
  if (!ADDRESS.test(outside.mailFrom.replace(/^.*<(.+)>$/, '$1'))) {
    doubts.push(
      `MAIL_FROM is not a sender like "Coaching <hello@coaching.example>": ${outside.mailFrom || 'empty'}`,
    )
  }
  return doubts
}

const ADDRESS = /^[^\s@<>",;]+@[^\s@<>",;]+\.[^\s@<>",;]+$/

const isSite = (text: string) =>
  URL.canParse(text) &&
  /^https?:$/.test(new URL(text).protocol) &&
  new URL(text).origin === text.toLowerCase()
