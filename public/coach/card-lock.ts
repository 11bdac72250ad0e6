import { withLocked } from '../ui/lock.ts'

/** Disables the card while `work` runs, because the card is about to close or its trainee is getting a new address. */
export const withCardLocked = <T>(work: () => Promise<T>): Promise<T> =>
  withLocked(document.getElementById('card'), work)
