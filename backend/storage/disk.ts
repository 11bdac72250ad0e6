/**
 * Files on disk. Each lies under its id, never under a name that somebody chose. While it arrives its name
 * ends in `.part`, so that a file under an id is always whole.
 */
import { createWriteStream } from 'node:fs'
import { mkdir, open, readdir, rename, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable, Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'

export class TooLarge extends Error {}

const folder = (dataDir: string) => join(dataDir, 'files')
const place = (dataDir: string, id: string) => join(folder(dataDir), id)
const arriving = (dataDir: string, id: string) => `${place(dataDir, id)}.part`

/** Writes what arrives and tells its size; stops reading, and keeps nothing, once it is over the limit. */
export async function receive(
  dataDir: string,
  id: string,
  body: ReadableStream<Uint8Array> | null,
  limit: number,
): Promise<number> {
  await mkdir(folder(dataDir), { recursive: true, mode: 0o700 })
  let size = 0
  const count = new Transform({
    transform(part: Buffer, _encoding, done) {
      size += part.length
      done(size > limit ? new TooLarge() : null, part)
    },
  })
  try {
    const incoming = body
      ? Readable.fromWeb(body as Parameters<typeof Readable.fromWeb>[0])
      : Readable.from([])
    await pipeline(incoming, count, createWriteStream(arriving(dataDir, id), { flags: 'wx', mode: 0o600 }))
  } catch (error) {
    await discard(dataDir, id)
    throw error
  }
  return size
}

/** The file has arrived whole and its row is written: from now on it can be read. */
export const keep = (dataDir: string, id: string) => rename(arriving(dataDir, id), place(dataDir, id))

/** Removes a file in whatever state it is. One that is gone already is no error. */
export async function discard(dataDir: string, id: string) {
  await rm(arriving(dataDir, id), { force: true })
  await rm(place(dataDir, id), { force: true })
}

/** The bytes from `start` to `end`, both included; null when the file was replaced or removed a moment ago. */
export async function read(dataDir: string, id: string, start: number, end: number) {
  const file = await open(place(dataDir, id)).catch((error) => {
    if (error.code === 'ENOENT') return null
    throw error
  })
  if (!file) return null
  return Readable.toWeb(file.createReadStream({ start, end })) as ReadableStream
}

const DAY = 24 * 60 * 60 * 1000

/** Files whose arrival was cut off by a crash. */
export async function clearAbandoned(dataDir: string) {
  const names = await readdir(folder(dataDir)).catch(() => [])
  for (const name of names.filter((name) => name.endsWith('.part'))) {
    const path = join(folder(dataDir), name)
    const { mtimeMs } = await stat(path).catch(() => ({ mtimeMs: Date.now() }))
    if (mtimeMs < Date.now() - DAY) await rm(path, { force: true })
  }
}
