/**
 * The service worker shows notices and keeps files of outside libraries at hand; the pages do without it where there
 * is none.
 */
export async function registerServiceWorker(): Promise<void> {
  await navigator.serviceWorker?.register('/sw.js').catch((error) => console.warn('SW:', error))
}
