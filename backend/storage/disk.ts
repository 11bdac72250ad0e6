/**
 * Stores files on disk. A file's name is its id, never a name that a user chose. During the upload the name ends in
 * `.part`, so a file without that ending is always complete.
 */
import { createWriteStream } from 'node:fs'
import { mkdir, open, readdir, readFile, rename, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable, Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'

export class TooLarge extends Error {}

const folder = (dataDir: string) => join(dataDir, 'files')
const pathOf = (dataDir: string, id: string) => join(folder(dataDir), id)
const partialPathOf = (dataDir: string, id: string) => `${pathOf(dataDir, id)}.part`

/**
 * Writes an upload to disk and returns its size. Over the limit, or when `signal` is aborted, stops reading, deletes the
 * file and throws.
 */
export async function receive(
  dataDir: string,
  id: string,
  body: ReadableStream<Uint8Array> | null,
  limit: number,
  signal?: AbortSignal,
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
    await pipeline(
      incoming,
      count,
      createWriteStream(partialPathOf(dataDir, id), { flags: 'wx', mode: 0o600 }),
      { signal },
    )
  } catch (error) {
    await discard(dataDir, id)
    throw error
  }
  return size
}

/** Returns the content of an upload as text and deletes its file. */
export async function takeText(dataDir: string, id: string): Promise<string> {
  const text = await readFile(partialPathOf(dataDir, id), 'utf8')
  await discard(dataDir, id)
  return text
}

/** Makes an uploaded file readable. Call it once the upload is complete and its row is written. */
export const keep = (dataDir: string, id: string) => rename(partialPathOf(dataDir, id), pathOf(dataDir, id))

/** Deletes a complete or partial file, if it exists. */
export async function discard(dataDir: string, id: string) {
  await rm(partialPathOf(dataDir, id), { force: true })
  await rm(pathOf(dataDir, id), { force: true })
}

/** Returns the bytes from `start` to `end`, inclusive, or null if the file was replaced or deleted a moment ago. */
export async function read(dataDir: string, id: string, start: number, end: number) {
  const file = await open(pathOf(dataDir, id)).catch((error) => {
    if (error.code === 'ENOENT') return null
    throw error
  })
  if (!file) return null
  return Readable.toWeb(file.createReadStream({ start, end })) as ReadableStream
}

const DAY = 24 * 60 * 60 * 1000

/** Deletes partial files over a day old, which a crash left behind. */
export async function clearAbandoned(dataDir: string) {
  const names = await readdir(folder(dataDir)).catch(() => [])
  for (const name of names.filter((name) => name.endsWith('.part'))) {
    const path = join(folder(dataDir), name)
    const { mtimeMs } = await stat(path).catch(() => ({ mtimeMs: Date.now() }))
    if (mtimeMs < Date.now() - DAY) await rm(path, { force: true })
  }
}
