// Keeps the files of a few library and font hosts, so that they open at once the next time. The system's own
// pages and answers always come fresh: whatever goes anywhere else is left alone.
const CDN_CACHE = 'zv-cdn-v1'
const CDN_HOSTS = ['cdn.jsdelivr.net', 'cdn.onesignal.com', 'fonts.googleapis.com', 'fonts.gstatic.com']

self.addEventListener('install', () => self.skipWaiting())

self.addEventListener('activate', (event) => event.waitUntil(takeOver()))

self.addEventListener('fetch', (event) => {
  const { method, url } = event.request
  if (method === 'GET' && CDN_HOSTS.includes(hostOf(url))) event.respondWith(fromCache(event.request))
})

// Notices: what a server function sent to this browser. Each has to be shown.
self.addEventListener('push', (event) => {
  const { title, body, url } = event.data?.json() ?? {}
  const look = { body, lang: 'he', dir: 'rtl', icon: '/icons/icon-192.png', data: { url } }
  event.waitUntil(self.registration.showNotification(title || 'הודעה חדשה', look))
})

self.addEventListener('notificationclick', (event) => {
  event.notification.close()
  event.waitUntil(openPage(event.notification.data?.url))
})

// The browser's maker gave up the old subscription. The next page that opens registers the new one.
self.addEventListener('pushsubscriptionchange', (event) => {
  const options = event.oldSubscription?.options
  if (options) event.waitUntil(self.registration.pushManager.subscribe(options))
})

async function openPage(url) {
  if (url) return self.clients.openWindow(url)
  const pages = await self.clients.matchAll({ type: 'window', includeUncontrolled: true })
  const own = pages.find((page) => /^\/(coach|dashboard|admin)\//.test(new URL(page.url).pathname))
  return own ? own.focus() : self.clients.openWindow('/login/') // leads everybody to his own page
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
    cache.put(request, copy).catch(() => {}) // a full device: the next visit asks again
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
