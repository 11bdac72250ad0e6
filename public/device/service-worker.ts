/**
 * Registers the service worker, which shows push notifications and caches the files of outside libraries. The pages
 * also work without it.
 */
export async function registerServiceWorker(): Promise<void> {
  await navigator.serviceWorker?.register('/sw.js').catch((error) => console.warn('SW:', error))
}
