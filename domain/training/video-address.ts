/** Checks video and picture addresses from plans and libraries before a page uses them. */

/** Folders of this site that hold videos, pictures and uploads. */
const OWN_FOLDERS = ['/videos/', '/thumbs/', '/storage/v1/public/']

const HERE = 'https://this.site.invalid'

/**
 * Returns the address if a page may safely use it, or else an empty text. Schemes other than http(s) could run code.
 */
export function safeVideoAddress(address: string | null | undefined): string {
  if (!address?.trim()) return ''
  let url: URL
  try {
    url = new URL(address.trim(), `${HERE}/`)
  } catch {
    return ''
  }
  if (url.origin !== HERE) return url.protocol === 'https:' || url.protocol === 'http:' ? url.href : ''
  // Library addresses are relative to the site's root, but pages are in subfolders.
  return isInOwnFolder(url) ? url.pathname + url.search : ''
}

const isInOwnFolder = ({ pathname }: URL): boolean =>
  OWN_FOLDERS.some((folder) => pathname.startsWith(folder))

/** Tells whether an address leads to a file of this site. `site` is any address on the site. */
export function isOwnFile(address: string, site: string): boolean {
  const url = new URL(safeVideoAddress(address) || '/', site)
  return url.origin === new URL(site).origin && isInOwnFolder(url)
}

/** Returns the file name for a video that the coach downloads. */
export const downloadName = (exerciseName: string): string =>
  `${exerciseName.replace(/[\\/:*?"<>|]/g, '').trim() || 'תרגיל'}.mp4`
