/** Startup warnings for the operator: missing settings and data that users would miss, though the server runs. */
import type { Sql } from 'postgres'
import type { Settings } from './settings.ts'

export function settingsWarnings(settings: Settings): string[] {
  const {
    databaseUrl,
    siteUrl,
    returnOrigins,
    adminEmail,
    supportPhone,
    development,
    outside,
    visitorHeader,
  } = settings
  const warnings: string[] = []
  if (!isSite(siteUrl)) {
    warnings.push(`SITE_URL is not an address like https://coaching.example: ${siteUrl}`)
  } else if (!development && /^(localhost|127\.|\[::1\])/.test(new URL(siteUrl).hostname)) {
    warnings.push(`SITE_URL should be the site's public address: links in mails lead to ${siteUrl}`)
  }
  for (const origin of returnOrigins.filter((origin) => !URL.canParse(origin))) {
    warnings.push(`RETURN_ORIGINS contains an invalid address: ${origin}`)
  }
  if (adminEmail && !ADDRESS.test(adminEmail))
    warnings.push(`ADMIN_EMAIL is not an email address: ${adminEmail}`)
  if (development) return warnings

  if (!databaseUrl) {
    warnings.push(
      'DATABASE_URL is not set: the server uses a private database, which is meant for trial copies',
    )
  }
  if (!adminEmail) warnings.push('ADMIN_EMAIL is not set: the platform has no owner')
  if (!outside.mailKey) warnings.push('RESEND_API_KEY is not set: nobody can sign in by email link')
  if (!ADDRESS.test(outside.mailFrom.replace(/^.*<(.+)>$/, '$1'))) {
    warnings.push(
      `MAIL_FROM is not a sender like "Coaching <hello@coaching.example>": ${outside.mailFrom || 'empty'}`,
    )
  }
  if (!visitorHeader)
    warnings.push('VISITOR_HEADER is not set: one visitor can send mail to thousands of people')
  if (!outside.aiKey)
    warnings.push('ANTHROPIC_API_KEY is not set: the AI builds no plans and reads no photos')
  if (!supportPhone) warnings.push("SUPPORT_PHONE is not set: people who can't sign in have nobody to ask")
  return warnings
}

/** Warns about coaches without a phone number or AI credits. Not for trial copies. */
export async function coachWarnings(sql: Sql): Promise<string[]> {
  const [coaches] = await sql<{ count: number; phoneless: string[] | null; poor: string[] | null }[]>`
    select count(*)::int,
      array_agg(email) filter (where coalesce(phone, '') = '') as phoneless,
      array_agg(email) filter (where not exists (select from coach_tokens where coach_email = email and balance > 0)) as poor
    from coaches where role in ('senior', 'studio_owner')`
  const { count, phoneless, poor } = coaches!
  if (!count) return ['There is no coach yet: docs/operating.md, "The first people"']
  return [
    ...(phoneless
      ? [`Coaches without a phone number, so their trainees can't call or write: ${listNames(phoneless)}`]
      : []),
    ...(poor ? [`Coaches without AI credits: ${listNames(poor)}`] : []),
  ]
}

/** Warns if the table of food values is empty. Automatic replies need it, and only a command fills it. */
export async function foodWarnings(sql: Sql): Promise<string[]> {
  const [food] = await sql`select from food_reference limit 1`
  return food ? [] : ['Automatic replies have no food values yet: docs/operating.md, "Food values"']
}

const listNames = (people: string[]) =>
  people.length > 3 ? `${people.slice(0, 3).join(', ')} and ${people.length - 3} more` : people.join(', ')

const ADDRESS = /^[^\s@<>",;]+@[^\s@<>",;]+\.[^\s@<>",;]+$/

const isSite = (text: string) =>
  URL.canParse(text) &&
  /^https?:$/.test(new URL(text).protocol) &&
  new URL(text).origin === text.toLowerCase()
