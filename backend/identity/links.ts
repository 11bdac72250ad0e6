/**
 * Links that sign in once. The secret stands behind the `#`, which browsers keep to themselves, and is only
 * spent by the page's own request: a mail program that looks at the link does not use it up.
 */
import { escaped } from '../../domain/escaped.ts'
import type { Backend } from '../backend.ts'
import { Refusal } from '../data/refusal.ts'
import { logOf } from '../log.ts'
import { outsideOf } from '../outside/outside.ts'
import type { Settings } from '../settings.ts'
import { plain } from './accounts.ts'
import { type DeviceSession, hashOf, newSecret, openSession } from './sessions.ts'

const MINUTES = 60
/**
 * More unused links than these would fill somebody's mailbox, so the next ones are minutes apart. Whoever asks in
 * between finds the last one there: strangers who ask for an address can't keep its owner out.
 */
const OPEN_LINKS = 5
const MINUTES_APART = 5

/**
 * Answers the same for every address: only its mailbox shows whether somebody here has it. `isTooOften`: this visitor has
 * asked for many links. People who are known here get theirs all the same.
 */
export async function sendLink(backend: Backend, address: unknown, returnTo: unknown, isTooOften: boolean) {
  const email = plain(address)
  const page = ownPage(backend.settings, returnTo)
  if (!isTooOften) return mailLink(backend, email, page)
  // Nobody waits for the mail: the time that it takes would tell who is known.
  void mailIfKnown(backend, email, page).catch((error) => logOf(backend)('A sign-in link', error))
  throw new Refusal(429, 'too_often', MANY_LINKS)
}

const MANY_LINKS =
  'מהרשת הזו ביקשו הרבה קישורים. אם הכתובת כבר רשומה אצלנו, הקישור בדרך למייל. אם לא, אפשר לנסות שוב בעוד שעה'

async function mailIfKnown(backend: Backend, email: string, page: URL) {
  const [answer] = await backend.sql`
    select is_known_address(${email}) or exists (select from identity.accounts where email = ${email}) as known`
  if (answer!.known) await mailLink(backend, email, page)
}

async function mailLink(backend: Backend, email: string, page: URL) {
  const { sql, settings } = backend
  const secret = newSecret()
  await sql`delete from identity.links where created_at < now() - ${MINUTES} * interval '1 minute'`
  const isNew = await sql.begin(async (sql) => {
    await sql`select pg_advisory_xact_lock(hashtext(${`links of ${email}`}))` // many at once would all find room
    const { count } = await sql`
      insert into identity.links (secret_hash, email)
      select ${hashOf(secret)}, ${email}
      where (select count(*) < ${OPEN_LINKS} or max(created_at) < now() - ${MINUTES_APART} * interval '1 minute'
             from identity.links where email = ${email})`
    return count > 0
  })
  if (!isNew) return

  page.hash = `sb-link=${secret}`
  const sent = await outsideOf(settings)
    .mail({ to: email, subject: 'קישור הכניסה שלך', html: letter(page.href) })
    .catch((error) => new Response(String(error), { status: 502 }))
  if (!sent.ok) {
    await sql`delete from identity.links where secret_hash = ${hashOf(secret)}` // it never filled a mailbox
    logOf(backend)(
      'A sign-in link, which could not be mailed',
      `${sent.status} ${(await sent.text()).slice(0, 200)}`,
    )
    throw new Refusal(502, 'mail_failed', 'המייל לא נשלח. נסה שוב')
  }
}

/** Uses the link up. Somebody who never had an account has one from now on; what others held of his ends. */
export function arriveByLink(backend: Backend, secret: unknown): Promise<DeviceSession> {
  return backend.sql.begin(async (sql) => {
    const [link] = await sql<{ email: string }[]>`
      delete from identity.links
      where secret_hash = ${hashOf(secret)} and created_at > now() - ${MINUTES} * interval '1 minute'
      returning email`
    if (!link) throw new Refusal(400, 'spent_link', 'הקישור כבר נוצל או שפג תוקפו')
    await sql`insert into identity.accounts (email) values (${link.email}) on conflict do nothing`
    await sql`select private.receive_owner(${link.email})`
    const [account] = await sql`select id from identity.accounts where email = ${link.email}`
    return openSession(backend, sql, account!.id, link.email, { proved_email: link.email })
  }) as Promise<DeviceSession>
}

/** A link hands over a session, so it returns to our own sites and nowhere else. */
function ownPage(settings: Settings, returnTo: unknown): URL {
  const page = URL.canParse(String(returnTo)) ? new URL(String(returnTo)) : null
  const isOurs =
    page !== null &&
    ([settings.siteUrl, ...settings.returnOrigins].some((site) => siteOf(new URL(site)) === siteOf(page)) ||
      (settings.development && page.protocol === 'http:' && /^(localhost|127\.0\.0\.1)$/.test(page.hostname)))
  if (!isOurs) throw new Refusal(400, 'foreign_page', 'אי אפשר לחזור מהקישור לכתובת הזו')
  return page
}

/** `origin` is empty for the address scheme of the phone app. */
const siteOf = ({ protocol, host }: URL) => `${protocol}//${host}`

const letter = (link: string) => `<!doctype html>
<html lang="he" dir="rtl">
<body style="margin:0;padding:32px 16px;background:#f4f4f5;font-family:Arial,sans-serif;color:#18181b">
<div style="max-width:420px;margin:auto;padding:32px 24px;background:#fff;border-radius:16px;text-align:center">
<h1 style="margin:0 0 12px;font-size:22px">שלום 👋</h1>
<p style="margin:0 0 24px;font-size:16px;line-height:1.6">לחיצה אחת ונכנסים, בלי סיסמה.</p>
<a href="${escaped(link)}" style="display:inline-block;padding:14px 32px;background:#ff6b00;color:#111;font-size:17px;font-weight:bold;text-decoration:none;border-radius:12px">כניסה לאזור האישי</a>
<p style="margin:24px 0 0;font-size:13px;line-height:1.6;color:#71717a">הקישור תקף ל-${MINUTES} דקות ועובד פעם אחת.<br>לא ביקשת להיכנס? אפשר להתעלם מהמייל הזה.</p>
</div>
</body>
</html>`
