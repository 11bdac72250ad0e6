/**
 * Calls the outside services: AI messages, push notifications, mail, form mail, the chat bot and open data. Each call
 * returns the service's own response. A service without a key is never called: in development a local stand-in answers
 * instead, and in production the call fails.
 */
import type { Settings } from '../settings.ts'
import { type Delivery, deliver, type Notice } from './push.ts'
import { type Service, standIns } from './stand-ins.ts'
import { pushRequest } from './web-push.ts'

interface Mail {
  to: string
  subject: string
  html: string
  /** A display name with an address. Default: the sender in the settings. */
  from?: string
}

/** Timeouts in seconds, for services that usually answer within one. */
const TIMEOUT: Partial<Record<Service, number>> = { push: 20, mail: 20, formMail: 20, openData: 60 }

export interface Outside {
  /** Whether this service has a key or a stand-in. */
  has(service: Service): boolean
  /** Sends a request to the AI service unchanged. */
  ai(request: string): Promise<Response>
  /** Sends a notification to phones and browsers. Never throws: returns which devices accepted it. */
  push(notice: Notice): Promise<Delivery>
  mail(mail: Mail): Promise<Response>
  formMail(form: { subject: string; from_name: string; email: string; message: string }): Promise<Response>
  bot(method: string, body: Record<string, unknown>): Promise<Response>
  /** Reads rows of a public table from the government's data portal. */
  openData(search: { resource_id: string; limit: string; offset: string; fields: string }): Promise<Response>
}

export function outsideOf(settings: Settings): Outside {
  const services = settings.outside
  const keys: Record<Service, string> = {
    ai: services.aiKey,
    push: services.pushKey,
    mail: services.mailKey,
    formMail: services.formMailKey,
    bot: services.botToken,
    openData: services.openDataUrl,
  }

  const post = (service: Service, url: string, body: BodyInit, headers: Record<string, string> = {}) =>
    send(service, url, { method: 'POST', headers: { 'content-type': 'application/json', ...headers }, body })

  async function send(service: Service, url: string, request: RequestInit) {
    const seconds = TIMEOUT[service]
    if (keys[service])
      return fetch(url, { ...request, ...(seconds && { signal: AbortSignal.timeout(seconds * 1000) }) })
    if (settings.development) return standIns(settings)[service].answer(new Request(url, request))
    return Response.json({ error: { message: `${service}: no key is set` } }, { status: 503 })
  }

  return {
    has: (service) => keys[service] !== '' || settings.development,
    ai: (request) =>
      // Sent as bytes, because `fetch` would copy a string twice more, and photos make it large.
      post('ai', `${services.aiUrl}/v1/messages`, Buffer.from(request), {
        'x-api-key': keys.ai,
        'anthropic-version': '2023-06-01',
      }),
    push: (notice) =>
      deliver(notice, {
        toPhones: (notice) =>
          post(
            'push',
            `${services.pushUrl}/api/v1/notifications`,
            JSON.stringify({ app_id: services.pushAppId, ...notice }),
            { authorization: `Key ${keys.push}` },
          ),
        toBrowser: (browser, message) =>
          settings.development && !keys.push
            ? standIns(settings).push.answer(new Request(browser.endpoint, { method: 'POST', body: message }))
            : fetch(browser.endpoint, {
                ...pushRequest(services.webPushKey, settings.siteUrl, browser, message),
                signal: AbortSignal.timeout(10_000),
              }),
      }),
    mail: ({ to, subject, html, from = services.mailFrom }) =>
      post('mail', `${services.mailUrl}/emails`, JSON.stringify({ from, to: [to], subject, html }), {
        authorization: `Bearer ${keys.mail}`,
      }),
    formMail: (form) =>
      post(
        'formMail',
        `${services.formMailUrl}/submit`,
        JSON.stringify({ access_key: keys.formMail, ...form }),
        {
          accept: 'application/json',
        },
      ),
    bot: (method, body) => post('bot', `${services.botUrl}/bot${keys.bot}/${method}`, JSON.stringify(body)),
    openData: (search) =>
      send(
        'openData',
        `${services.openDataUrl || 'http://open-data.test'}/api/3/action/datastore_search?${new URLSearchParams(search)}`,
        {
          headers: { 'user-agent': 'Mozilla/5.0' },
        },
      ),
  }
}
