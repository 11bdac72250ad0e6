/** Stores the example's pictures and videos as if people had uploaded them. */
import { randomUUID } from 'node:crypto'
import { copyFile, mkdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { ISql as Sql } from 'postgres'
import type { Settings } from '../backend/settings.ts'

/**
 * Copies bundled files into the `files` folder of the data directory under random names, then
 * records them in one insert into storage.files. The id of a row is also the name of its copy,
 * which ties the two together.
 */
interface Upload {
  /** The path in this folder. */
  file: string
  bucket: string
  path: string
  owner_email?: string
}

export async function upload(sql: Sql, { dataDir }: Settings, uploads: readonly Upload[]): Promise<void> {
  const folder = join(dataDir, 'files')
  await mkdir(folder, { recursive: true, mode: 0o700 })
  const stored = uploads.map(async ({ file, owner_email = null, ...row }) => {
    const id = randomUUID()
    const source = fileURLToPath(new URL(file, import.meta.url))
    await copyFile(source, join(folder, id))
    const { size } = await stat(source)
    const content_type = file.endsWith('.mp4') ? 'video/mp4' : 'image/webp'
    return { id, size, owner_email, content_type, ...row }
  })
  // Waits for all copies first, so no row is written if one of them fails.
  await sql`insert into storage.files ${sql(await Promise.all(stored))}`
}
