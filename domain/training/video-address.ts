/** Addresses of films and pictures from plans and libraries: what a page may open, and how a film is named. */

/** Folders of the site that hold films, pictures and uploads. */
const OWN_FOLDERS = ['/videos/', '/thumbs/', '/storage/v1/public/']

const HERE = 'https://this.site.invalid'

/** The address as a page may use it, or empty: other schemes than the web's run code or hide content. */
export function safeVideoAddress(address: string | null | undefined): string {
  if (!address?.trim()) return ''
  let url: URL
  try {
    url = new URL(address.trim(), `${HERE}/`)
  } catch {
    return ''
  }
  if (url.origin !== HERE) return url.protocol === 'https:' || url.protocol === 'http:' ? url.href : ''
  // Library files are written relative to the site's root, while pages live in folders of their own.
  const path = url.pathname + url.search
  return OWN_FOLDERS.some((folder) => path.startsWith(folder)) ? path : ''
}

/** The name under which a film is saved to the coach's device. */
export const downloadName = (exerciseName: string): string =>
  `${exerciseName.replace(/[\\/:*?"<>|]/g, '').trim() || 'תרגיל'}.mp4`
