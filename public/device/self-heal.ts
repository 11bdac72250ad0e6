/**
 * Recovers from a stuck service worker, which returns wrong responses for the site's own files. When one of them
 * can't be read, the page removes the worker with all its caches and reloads. It does so once per browser session:
 * otherwise a file that is really missing would reload the page forever.
 */
const HEALED = 'sw-healed'

/** Returns true when the page is about to reload. */
export async function selfHealSW(): Promise<boolean> {
  try {
    // Offline, the file can't be read anyway, and the page couldn't reload.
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
