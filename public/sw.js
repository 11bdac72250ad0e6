// Caches files from a few library and font hosts, so that they load at once the next time. Requests to any other host
// are left alone: the system's own pages and answers always come fresh.
const CDN_CACHE = 'zv-cdn-v1'
const CDN_HOSTS = ['cdn.jsdelivr.net', 'cdn.onesignal.com', 'fonts.googleapis.com', 'fonts.gstatic.com']

self.addEventListener('install', () => self.skipWaiting())

self.addEventListener('activate', (event) => event.waitUntil(takeOver()))

self.addEventListener('fetch', (event) => {
  const { method, url } = event.request
  if (method === 'GET' && CDN_HOSTS.includes(hostOf(url))) event.respondWith(fromCache(event.request))
})

// Shows notices. They come from a server function by push, and those must always be shown, or from an open page, which
// hears of messages by its own connection. The same message may come both ways.
self.addEventListener('push', (event) => {
  const { title, body, url } = event.data?.json() ?? {}
  event.waitUntil(inTurn(() => tell({ title: title || 'הודעה חדשה', body, url })))
})

self.addEventListener('message', (event) => {
  const { title, body, url } = event.data ?? {}
  if (title) event.waitUntil(inTurn(() => tell({ title, body, url, tag: CHAT })))
})

self.addEventListener('notificationclick', (event) => {
  event.notification.close()
  event.waitUntil(openPage(event.notification.data?.url))
})

// The browser's push service has replaced the subscription. The next page that opens registers the new one.
self.addEventListener('pushsubscriptionchange', (event) => {
  const options = event.oldSubscription?.options
  if (options) event.waitUntil(self.registration.pushManager.subscribe(options))
})

// A chat's new notice replaces the one before it.
const CHAT = 'ql-chat'
const MINUTE = 60_000

let last = Promise.resolve()

function inTurn(work) {
  last = last.then(work, work)
  return last
}

async function tell({ title, body, url, tag }) {
  const shown = await self.registration.getNotifications()
  const twin = shown.find((other) => Date.now() - other.data?.at < MINUTE && isSame(other, { title, body }))
  if (twin && tag) return undefined
  return self.registration.showNotification(title, {
    body,
    lang: 'he',
    dir: 'rtl',
    icon: '/icons/icon-192.png',
    badge: '/icons/icon-192.png',
    data: { url: url ?? twin?.data.url, at: Date.now() },
    ...(tag && { tag, renotify: true }),
    ...(twin?.tag && { tag: twin.tag }), // replaces it, without another sound
  })
}

// A page sends only the first 80 characters, and titles differ between the group and messages to all trainees.
const isSame = (one, other) =>
  nameIn(one.title) === nameIn(other.title) && begin(one.body) === begin(other.body)
const nameIn = (title) => title.replace(/^(👥|המאמן) /u, '')
const begin = (text = '') => [...text].slice(0, 80).join('')

// Brings an open page to the front and tells it what to show. If there is none, opens one with that in its address.
async function openPage(url) {
  const wanted = url ? new URL(url, self.location.origin) : null
  const pages = await self.clients.matchAll({ type: 'window', includeUncontrolled: true })
  const own = pages.find((page) => {
    const { origin, pathname } = new URL(page.url)
    return wanted
      ? origin === wanted.origin && pathname === wanted.pathname
      : /^\/(coach|dashboard|admin)\//.test(pathname)
  })
  if (!own) return self.clients.openWindow(wanted ? wanted.href : '/login/') // leads everybody to their own page
  own.postMessage({ go: wanted?.searchParams.get('go') })
  return own.focus()
}

async function takeOver() {
  const old = (await caches.keys()).filter((name) => name !== CDN_CACHE)
  await Promise.allSettled(old.map((name) => caches.delete(name)))
  await self.clients.claim()
}

async function fromCache(request) {
  const cache = await caches.open(CDN_CACHE)
  const kept = await cache.match(request)
  if (kept) return kept
  const answer = await fetch(request).catch(() => Response.error())
  if (answer.ok || answer.type === 'opaque') {
    const copy = answer.clone()
    cache.put(request, copy).catch(() => {}) // if the device is full, the next visit loads the file again
  }
  return answer
}

function hostOf(address) {
  try {
    return new URL(address).hostname
  } catch {
    return ''
  }
}
