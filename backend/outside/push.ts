/** Push notices: phones get theirs from the push service, all in one request; browsers each from their maker. */
import { type Subscription, subscriptionIn } from './web-push.ts'

export interface Notice {
  /** As the pages registered them: the push service's ids, and browsers' subscriptions as text. */
  include_subscription_ids: string[]
  headings: { he: string; en: string }
  contents: { he: string; en: string }
  /** The page that it opens. */
  web_url?: string
}

export interface Delivery {
  /** How many devices it was handed to. */
  taken: number
  /** Subscriptions that will never receive again. */
  gone: string[]
}

interface Ways {
  toPhones(notice: Notice): Promise<Response>
  toBrowser(browser: Subscription, message: string): Promise<Response>
}

/** Browsers asked at a time. */
const AT_ONCE = 50

export async function deliver(notice: Notice, { toPhones, toBrowser }: Ways): Promise<Delivery> {
  const ids = notice.include_subscription_ids
  const phones = ids.filter((id) => !id.startsWith('{'))
  const browsers = ids.flatMap((id) => {
    const browser = subscriptionIn(id)
    return browser ? [{ id, browser }] : []
  })
  const message = messageOf(notice)
  const delivery: Delivery = { taken: 0, gone: [] }

  const service =
    phones.length > 0 && statusOf(() => toPhones({ ...notice, include_subscription_ids: phones }))
  for (let first = 0; first < browsers.length; first += AT_ONCE) {
    await Promise.all(
      browsers.slice(first, first + AT_ONCE).map(async ({ id, browser }) => {
        const status = await statusOf(() => toBrowser(browser, message))
        if (isTaken(status)) delivery.taken += 1
        else if (status === 404 || status === 410) delivery.gone.push(id)
      }),
    )
  }
  if (service && isTaken(await service)) delivery.taken += phones.length
  return delivery
}

/** What `sw.js` reads. The standard allows 4 KB, and no device shows more than a few lines. */
const messageOf = ({ headings, contents, web_url }: Notice): string =>
  JSON.stringify({ title: start(headings.he, 100), body: start(contents.he, 700), url: web_url })

const start = (text: string, length: number) => [...text].slice(0, length).join('')

/** 0 when no answer came. */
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
