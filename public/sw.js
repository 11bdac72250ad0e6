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
