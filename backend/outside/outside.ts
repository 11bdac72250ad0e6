/**
 * The services outside this system: AI messages, push notices, mail, form mail, the chat bot and open data.
 * Each call gives the service's own answer. Without a service's key nothing leaves the machine: in
 * development a stand-in answers in its place, in production the answer is a refusal.
 */
import type { Settings } from '../settings.ts'
import { type Delivery, deliver, type Notice } from './push.ts'
import { type Service, standIns } from './stand-ins.ts'
import { pushRequest } from './web-push.ts'

interface Mail {
  to: string
  subject: string
  html: string
  /** A display name with an address; the installation's own sender when left out. */
  from?: string
}

/** In seconds, where somebody waits for an answer that should take one of them. */
const PATIENCE: Partial<Record<Service, number>> = { mail: 20, formMail: 20, openData: 60 }

export interface Outside {
  /** Whether a request to this service can be answered at all. */
  has(service: Service): boolean
  /** A request to the AI messages service, passed on as it is. */
  ai(request: string): Promise<Response>
  /** To phones and browsers alike. Never fails: it tells how many took it. */
  push(notice: Notice): Promise<Delivery>
  mail(mail: Mail): Promise<Response>
  formMail(form: { subject: string; from_name: string; email: string; message: string }): Promise<Response>
  bot(method: string, body: Record<string, unknown>): Promise<Response>
  /** Rows of a public table, as the government's portal gives them to everybody. */
  openData(search: { resource_id: string; limit: string; offset: string; fields: string }): Promise<Response>
}

export function outsideOf(settings: Settings): Outside {
  const own = settings.outside
  const keys: Record<Service, string> = {
    ai: own.aiKey,
    push: own.pushKey,
    mail: own.mailKey,
    formMail: own.formMailKey,
    bot: own.botToken,
    openData: own.openDataUrl,
  }

  const post = (service: Service, url: string, body: BodyInit, headers: Record<string, string> = {}) =>
    send(service, url, { method: 'POST', headers: { 'content-type': 'application/json', ...headers }, body })

  async function send(service: Service, url: string, request: RequestInit) {
    const seconds = PATIENCE[service]
    if (keys[service])
      return fetch(url, { ...request, ...(seconds && { signal: AbortSignal.timeout(seconds * 1000) }) })
    if (settings.development) return standIns(settings)[service].answer(new Request(url, request))
    return Response.json({ error: { message: `${service}: no key is set` } }, { status: 503 })
  }

  return {
    has: (service) => keys[service] !== '' || settings.development,
    ai: (request) =>
      // As bytes: fetch would copy a text with photos in it twice more.
      post('ai', `${own.aiUrl}/v1/messages`, Buffer.from(request), {
        'x-api-key': keys.ai,
        'anthropic-version': '2023-06-01',
      }),
    push: (notice) =>
      deliver(notice, {
        toPhones: (notice) =>
          post(
            'push',
            `${own.pushUrl}/api/v1/notifications`,
            JSON.stringify({ app_id: own.pushAppId, ...notice }),
            { authorization: `Key ${keys.push}` },
          ),
        toBrowser: (browser, message) =>
          settings.development && !keys.push
            ? standIns(settings).push.answer(new Request(browser.endpoint, { method: 'POST', body: message }))
            : fetch(browser.endpoint, {
                ...pushRequest(own.webPushKey, settings.siteUrl, browser, message),
                signal: AbortSignal.timeout(10_000),
              }),
      }),
    mail: ({ to, subject, html, from = own.mailFrom }) =>
      post('mail', `${own.mailUrl}/emails`, JSON.stringify({ from, to: [to], subject, html }), {
        authorization: `Bearer ${keys.mail}`,
      }),
    formMail: (form) =>
      post('formMail', `${own.formMailUrl}/submit`, JSON.stringify({ access_key: keys.formMail, ...form }), {
        accept: 'application/json',
      }),
    bot: (method, body) => post('bot', `${own.botUrl}/bot${keys.bot}/${method}`, JSON.stringify(body)),
    openData: (search) =>
      send(
        'openData',
        `${own.openDataUrl || 'http://open-data.test'}/api/3/action/datastore_search?${new URLSearchParams(search)}`,
        {
          headers: { 'user-agent': 'Mozilla/5.0' },
        },
      ),
  }
}
