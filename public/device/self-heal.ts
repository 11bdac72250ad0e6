/**
 * A service worker that got stuck answers wrongly for the site's own files. When one of them can't be read, the
 * page drops the worker and all its caches and starts anew: once per browser session, or a file that is really
 * gone would load the page for ever.
 */
const HEALED = 'sw-healed'

/** True when the page is about to load again. */
export async function selfHealSW(): Promise<boolean> {
  try {
    // Without a network the file is out of reach anyway, and so would be the page.
    if (!navigator.onLine || sessionStorage.getItem(HEALED)) return false
    const workers = await navigator.serviceWorker.getRegistrations()
    if (!workers.length) return false
    sessionStorage.setItem(HEALED, '1')
    await Promise.all(workers.map((worker) => worker.unregister()))
    await Promise.all((await caches.keys()).map((name) => caches.delete(name)))
    location.reload()
    return true
  } catch {
    return false // no service workers here, or no storage
  }
}
