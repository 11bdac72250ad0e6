/** Compares secrets in constant time, so that the response time doesn't reveal how much of a guess was right. */
import { timingSafeEqual } from 'node:crypto'

export const isSameSecret = (known: Buffer, given: Buffer): boolean =>
  known.length === given.length && timingSafeEqual(known, given)

/** An unset secret matches nothing. */
export const isKey = (key: string, given: string): boolean =>
  key !== '' && isSameSecret(Buffer.from(key), Buffer.from(given))
