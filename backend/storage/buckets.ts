/** The three buckets, and what is asked of a path and a type before they reach the database. */
import { MB } from '../body.ts'

interface Bucket {
  /** Anybody who has a file's link may read it; else links are signed, one person and one hour at a time. */
  open: boolean
  /** The largest file, in bytes. */
  limit: number
}

export const buckets: Record<string, Bucket> = {
  'body-photos': { open: false, limit: 50 * MB },
  'client-files': { open: true, limit: 50 * MB },
  'coach-assets': { open: true, limit: 5 * MB },
}

/**
 * Folders and a name in plain ASCII, for a path is also the end of a link. Only the first folder may hold other
 * letters: it can be a person's address.
 */
export const isPath = (path: string) =>
  path.length <= 1024 &&
  /^[^/\p{C}]+\/[\x20-\x7e]+$/u.test(path) &&
  path.split('/').every((part) => !/^\.{0,2}$/.test(part))

/** `Audio/WebM; codecs=opus` → `audio/webm`; anything that is no type → a file of unknown kind. */
export function plainType(contentType = ''): string {
  const type = contentType.split(';')[0]!.trim().toLowerCase()
  return /^[\w.+-]+\/[\w.+-]+$/.test(type) ? type : 'application/octet-stream'
}
