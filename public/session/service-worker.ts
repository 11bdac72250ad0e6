/** The service worker keeps files of outside libraries at hand; the pages do without it where there is none. */
export function registerServiceWorker(): void {
  navigator.serviceWorker?.register('/sw.js').catch((error) => console.warn('SW:', error))
}
