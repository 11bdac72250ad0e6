/** Enforces the storage quota per account. Counts uploads in progress too, or simultaneous ones would all pass. */
import type { Backend } from '../backend.ts'
import { quotaExceeded } from './refusals.ts'

export class Quota {
  /** The bytes of each account's uploads in progress. Other server processes don't see them. */
  private readonly arriving = new Map<string, number>()

  constructor(private readonly backend: Backend) {}

  /**
   * Reserves space for an upload. Returns a function to call when the upload has ended, stored or not. The server
   * itself and the platform owner have no quota.
   */
  async reserve(email: string | null, size: number): Promise<() => void> {
    const { adminEmail, storagePerAccount } = this.backend.settings
    if (!email || email === adminEmail) return () => {}
    const add = (bytes: number) => {
      const sum = (this.arriving.get(email) ?? 0) + bytes
      if (sum) this.arriving.set(email, sum)
      else this.arriving.delete(email)
    }
    add(size)
    const release = () => add(-size)
    try {
      const [row] = await this.backend.sql<{ stored: number }[]>`
        select coalesce(sum(size), 0)::float8 as stored from storage.files where owner_email = ${email}`
      if (row!.stored + this.arriving.get(email)! > storagePerAccount) throw quotaExceeded(storagePerAccount)
      return release
    } catch (error) {
      release()
      throw error
    }
  }
}
