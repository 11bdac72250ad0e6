/** Sends push notifications: to all phones with one request to the push service, to browsers through their makers. */
import { type Subscription, subscriptionIn } from './web-push.ts'

export interface Notice {
  /** The devices that pages registered: ids of the push service, and browser subscriptions as JSON text. */
  include_subscription_ids: string[]
  headings: { he: string; en: string }
  contents: { he: string; en: string }
  /** The page that the notification opens. */
  web_url?: string
}

export interface Delivery {
  /** The devices for which the notification was accepted. */
  taken: string[]
  /** Subscriptions that no longer exist. */
  gone: string[]
  /** Devices whose push service is down or busy: another attempt may reach them. */
  waiting: string[]
}

interface Ways {
  toPhones(notice: Notice): Promise<Response>
  toBrowser(browser: Subscription, message: string): Promise<Response>
}

/** How many browsers get their notification at the same time. */
const AT_ONCE = 50

export async function deliver(notice: Notice, { toPhones, toBrowser }: Ways): Promise<Delivery> {
  const ids = notice.include_subscription_ids
  const phones = ids.filter((id) => !id.startsWith('{'))
  const browsers = ids.flatMap((id) => {
    const browser = subscriptionIn(id)
    return browser ? [{ id, browser }] : []
  })
  const message = messageOf(notice)
  const delivery: Delivery = { taken: [], gone: [], waiting: [] }

  const service =
    phones.length > 0 && statusOf(() => toPhones({ ...notice, include_subscription_ids: phones }))
  for (let first = 0; first < browsers.length; first += AT_ONCE) {
    await Promise.all(
      browsers.slice(first, first + AT_ONCE).map(async ({ id, browser }) => {
        const status = await statusOf(() => toBrowser(browser, message))
        if (isTaken(status)) delivery.taken.push(id)
        else if (status === 404 || status === 410) delivery.gone.push(id)
        else if (isPassing(status)) delivery.waiting.push(id)
      }),
    )
  }
  if (service) {
    const status = await service
    if (isTaken(status)) delivery.taken.push(...phones)
    else if (isPassing(status) || isWrongKey(status)) delivery.waiting.push(...phones)
  }
  return delivery
}

/** Returns the message for `sw.js`. It is shortened, because the standard allows only 4 KB. */
const messageOf = ({ headings, contents, web_url }: Notice): string =>
  JSON.stringify({ title: start(headings.he, 100), body: start(contents.he, 700), url: web_url })

const start = (text: string, length: number) => [...text].slice(0, length).join('')

/** Returns the response's status, or 0 if there was none. Logs failures. */
async function statusOf(ask: () => Promise<Response>): Promise<number> {
  try {
    const answer = await ask()
    const { status } = answer
    if (!isTaken(status)) console.warn(`push: ${status} ${(await answer.text()).slice(0, 200)}`)
    return status
  } catch (error) {
    console.warn('push:', error)
    return 0
  }
}

const isTaken = (status: number) => status >= 200 && status < 300
/** No answer, a timeout, too many requests, or trouble at the service. */
const isPassing = (status: number) => status === 0 || status === 408 || status === 429 || status >= 500
/** For phones, the operator can correct the key. A browser's subscription that was made for another one stays useless. */
const isWrongKey = (status: number) => status === 401 || status === 403
