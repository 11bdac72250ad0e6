/** Defines the three storage buckets, and checks paths and content types before they reach the database. */
import { MB } from '../body.ts'

interface Bucket {
  /** Whether anybody with a file's link can read it. Otherwise links are signed, and expire within an hour. */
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
 * Allows folders and a file name in plain ASCII, because the path is part of a link. Only the first folder may contain
 * other letters, because it can be a person's email address.
 */
export const isPath = (path: string) =>
  path.length <= 1024 &&
  /^[^/\p{C}]+\/[\x20-\x7e]+$/u.test(path) &&
  path.split('/').every((part) => !/^\.{0,2}$/.test(part))

/** Turns `Audio/WebM; codecs=opus` into `audio/webm`, and anything invalid into `application/octet-stream`. */
export function mediaType(contentType = ''): string {
  const type = contentType.split(';')[0]!.trim().toLowerCase()
  return /^[\w.+-]+\/[\w.+-]+$/.test(type) ? type : 'application/octet-stream'
}
