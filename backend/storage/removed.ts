/** Deletes files from disk whose rows were deleted. The database lists them in `storage.removed`. */
import type { Backend } from '../backend.ts'
import { discard } from './disk.ts'

export async function clearRemoved({ sql, settings }: Backend) {
  const removed = await sql<{ id: string }[]>`select id from storage.removed`
  let failure: unknown
  for (const { id } of removed) {
    try {
      await discard(settings.dataDir, id)
      await sql`delete from storage.removed where id = ${id}`
    } catch (error) {
      failure = error // the others can still be deleted
    }
  }
  if (failure) throw failure
}
