/** How much of the disk one account may fill. What still arrives counts too, or many files at once would pass. */
import type { Backend } from '../backend.ts'
import { full } from './refusals.ts'

export class Room {
  private readonly arriving = new Map<string, number>()

  constructor(private readonly backend: Backend) {}

  /** Gives what tells that the file is stored, or not coming. The server itself and the platform's owner have no limit. */
  async enter(email: string | null, size: number): Promise<() => void> {
    const { adminEmail, storagePerAccount } = this.backend.settings
    if (!email || email === adminEmail) return () => {}
    const add = (bytes: number) => {
      const sum = (this.arriving.get(email) ?? 0) + bytes
      if (sum) this.arriving.set(email, sum)
      else this.arriving.delete(email)
    }
    add(size)
    const leave = () => add(-size)
    try {
      const [row] = await this.backend.sql<{ stored: number }[]>`
        select coalesce(sum(size), 0)::float8 as stored from storage.files where owner_email = ${email}`
      if (row!.stored + this.arriving.get(email)! > storagePerAccount) throw full(storagePerAccount)
      return leave
    } catch (error) {
      leave()
      throw error
    }
  }
}
