/** Compares secrets in constant time: how long an answer takes must not tell how much of a guess was right. */
import { timingSafeEqual } from 'node:crypto'

export const isSame = (known: Buffer, given: Buffer): boolean =>
  known.length === given.length && timingSafeEqual(known, given)

/** One that is not set admits nobody. */
export const isKey = (key: string, given: string): boolean =>
  key !== '' && isSame(Buffer.from(key), Buffer.from(given))
