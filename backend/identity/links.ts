/**
 * One-time sign-in links. The secret comes after the `#`, which browsers don't send to the server. Only the page's own
 * request uses it up, so a mail program that previews the link doesn't.
 */
import { letter } from '../../domain/letter.ts'
import type { Backend } from '../backend.ts'
import { logOf } from '../log.ts'
import { outsideOf } from '../outside/outside.ts'
import { Refusal } from '../refusal.ts'
import type { Settings } from '../settings.ts'
import { checkedAddress } from './accounts.ts'
import { type DeviceSession, hashOf, newSecret, openSession } from './sessions.ts'

const VALID_MINUTES = 60
/**
 * How many unused links an address can have before further ones are sent only every `MINUTES_APART`. This keeps
 * strangers from flooding a mailbox. It doesn't lock out the owner, who can use the last link that was sent.
 */
const OPEN_LINKS = 5
const MINUTES_APART = 5

/**
 * Mails a sign-in link. The response is the same for every address, so that it doesn't reveal who has an account.
 * `isTooOften` means that this visitor has requested many links. Then only known addresses still get one.
 */
export async function sendLink(backend: Backend, address: unknown, returnTo: unknown, isTooOften: boolean) {
  const email = checkedAddress(address)
  const page = ownPage(backend.settings, returnTo)
  if (!isTooOften) return mailLink(backend, email, page)
  // Doesn't wait for the mail, because the response time would reveal which addresses are known.
  void mailIfKnown(backend, email, page).catch((error) => logOf(backend)('A sign-in link', error))
  throw new Refusal(429, 'too_often', MANY_LINKS)
}

const MANY_LINKS =
  'מהרשת הזו ביקשו הרבה קישורים. אם הכתובת כבר רשומה אצלנו, הקישור בדרך למייל. אם לא, אפשר לנסות שוב בעוד שעה'

async function mailIfKnown(backend: Backend, email: string, page: URL) {
  const [answer] = await backend.sql`select private.gets_links(${email}) as known`
  if (answer!.known) await mailLink(backend, email, page)
}

async function mailLink(backend: Backend, email: string, page: URL) {
  const { sql, settings } = backend
  const secret = newSecret()
  await sql`delete from identity.links where created_at < now() - ${VALID_MINUTES} * interval '1 minute'`
  const isNew = await sql.begin(async (sql) => {
    // Without the lock, simultaneous requests would all pass the limit.
    await sql`select pg_advisory_xact_lock(hashtext(${`links of ${email}`}))`
    const { count } = await sql`
      insert into identity.links (secret_hash, email)
      select ${hashOf(secret)}, ${email}
      where (select count(*) < ${OPEN_LINKS} or max(created_at) < now() - ${MINUTES_APART} * interval '1 minute'
             from identity.links where email = ${email})`
    return count > 0
  })
  if (!isNew) return

  page.hash = `sb-link=${secret}`
  let mayArrive = false
  const sent = await outsideOf(settings)
    .mail({ to: email, ...letterTo(page, settings) })
    .catch((error: Error) => {
      mayArrive = error.name === 'TimeoutError'
      return new Response(String(error), { status: 502 })
    })
  if (!sent.ok) {
    // A link that was never sent doesn't count towards the limit. But if the mail is only late, its link must work.
    if (!mayArrive) await sql`delete from identity.links where secret_hash = ${hashOf(secret)}`
    logOf(backend)(
      'A sign-in link, which could not be mailed',
      `${sent.status} ${(await sent.text()).slice(0, 200)}`,
    )
    throw new Refusal(502, 'mail_failed', 'המייל לא נשלח. נסה שוב')
  }
}

/**
 * Signs in by a link, which uses it up. Creates the account if there is none, and ends the access that other people had
 * to it before its owner came (`identity.receive_owner`).
 */
export function signInByLink(backend: Backend, secret: unknown): Promise<DeviceSession> {
  return backend.sql.begin(async (sql) => {
    const [link] = await sql<{ email: string }[]>`
      delete from identity.links
      where secret_hash = ${hashOf(secret)} and created_at > now() - ${VALID_MINUTES} * interval '1 minute'
      returning email`
    if (!link) throw new Refusal(400, 'spent_link', 'הקישור כבר נוצל או שפג תוקפו')
    await sql`insert into identity.accounts (email) values (${link.email}) on conflict do nothing`
    await sql`select identity.receive_owner(${link.email})`
    const [account] = await sql`select id from identity.accounts where email = ${link.email}`
    return openSession(backend, sql, account!.id, link.email, null)
  }) as Promise<DeviceSession>
}

/** Returns the page that the link leads to. Allows only our own sites, because the link grants a session. */
function ownPage(settings: Settings, returnTo: unknown): URL {
  const page = URL.canParse(String(returnTo)) ? new URL(String(returnTo)) : null
  const isOurs =
    page !== null &&
    ([settings.siteUrl, ...settings.returnOrigins].some((site) => siteOf(new URL(site)) === siteOf(page)) ||
      (settings.development && page.protocol === 'http:' && /^(localhost|127\.0\.0\.1)$/.test(page.hostname)))
  if (!isOurs) throw new Refusal(400, 'foreign_page', 'אי אפשר לחזור מהקישור לכתובת הזו')
  return page
}

/** Replaces `URL.origin`, which is "null" for the phone app's URL scheme. */
const siteOf = ({ protocol, host }: URL) => `${protocol}//${host}`

/** Says what the visitor asked for: the sign-up page confirms an address with the same link. */
function letterTo(page: URL, { siteUrl }: Settings): { subject: string; html: string } {
  const isSignUp = page.pathname.includes('/coach-signup/')
  return {
    subject: isSignUp ? 'ההרשמה שלך כמאמן' : 'קישור הכניסה שלך',
    html: letter({
      happened: isSignUp ? 'ביקשת להירשם כמאמן ב-' : 'ביקשת להיכנס ל-',
      siteUrl,
      next: isSignUp ? 'לחיצה אחת, והכתובת שלך מאושרת.' : 'לחיצה אחת ונכנסים, בלי סיסמה.',
      button: isSignUp ? 'המשך ההרשמה' : 'כניסה לאזור האישי',
      link: page.href,
      smallPrint: `הקישור תקף ל-${VALID_MINUTES} דקות ועובד פעם אחת. אחר כך הוא מוביל לדף שבו מבקשים קישור חדש. לא ביקשת? אפשר להתעלם מהמייל הזה.`,
    }),
  }
}
