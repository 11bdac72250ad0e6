/**
 * Files over HTTP. The row rules of `storage.files` decide who may add, replace or read a file.
 *
 *   POST /storage/v1/files/<bucket>/<path>    the body is the file; `?overwrite` replaces an existing one → { path }
 *   GET  /storage/v1/public/<bucket>/<path>   returns a file in an open bucket
 *   POST /storage/v1/sign/<bucket>            { path, seconds } → { url }: a signed link, without the server's origin
 *   GET  /storage/v1/signed/<ticket>          returns the file of a signed link
 *
 * Errors are { code, message }. Other query parameters are ignored: pages add some to bypass a cache.
 */
import { randomUUID } from 'node:crypto'
import { Hono } from 'hono'
import type { ISql } from 'postgres'
import type { Backend, Caller } from '../backend.ts'
import { recordIn, refusalIfCutOff } from '../body.ts'
import { asCaller } from '../database/transaction.ts'
import { errorHandler } from '../error-handler.ts'
import { callerOf } from '../identity/caller.ts'
import { malformed } from '../refusal.ts'
import { answerWith, type StoredFile } from './answer.ts'
import { buckets, isPath, mediaType } from './buckets.ts'
import { discard, keep, receive, TooLarge } from './disk.ts'
import { Quota } from './quota.ts'
import { badName, notFound, refusedRow, tooLarge, uploadForbidden } from './refusals.ts'
import { clearRemoved } from './removed.ts'
import { readTicket, ticketFor } from './tickets.ts'

interface NewFile extends StoredFile {
  bucket: string
  owner_email: string | null
}

export function storageRoutes(backend: Backend): Hono {
  const { sql, settings } = backend
  const app = new Hono()
  const failed = errorHandler(backend)
  const quota = new Quota(backend)
  app.onError((error, c) => failed(error, c.req.raw))

  app.post('/storage/v1/files/:bucket/*', async (c) => {
    const caller = await callerOf(backend, c.req.raw)
    const { bucket, path, limit } = objectIn(c.req.url)
    if (caller.role === 'guest') throw uploadForbidden()
    const length = c.req.header('content-length')
    if (Number(length ?? 0) > limit) throw tooLarge(limit)

    const content_type = mediaType(c.req.header('content-type'))
    const file = {
      id: randomUUID(),
      bucket,
      path,
      size: Number(length ?? limit),
      content_type,
      owner_email: caller.email,
    }
    const overwrite = c.req.query('overwrite') !== undefined
    const release = await quota.reserve(caller.email, file.size)
    try {
      await rehearse(backend, caller, file, overwrite)
      const size = await receive(settings.dataDir, file.id, c.req.raw.body, limit).catch((error) => {
        throw error instanceof TooLarge ? tooLarge(limit) : refusalIfCutOff(error)
      })
      await store(backend, caller, { ...file, size }, overwrite)
    } finally {
      release()
    }
    return c.json({ path })
  })

  app.get('/storage/v1/public/:bucket/*', async (c) => {
    const { bucket, path, open } = objectIn(c.req.url)
    const [file] = open
      ? await sql<StoredFile[]>`
          select id, path, content_type, size::float8 from storage.files where bucket = ${bucket} and path = ${path}`
      : []
    if (!file) throw notFound()
    return answerWith(settings.dataDir, file, c.req.raw, 'public')
  })

  app.post('/storage/v1/sign/:bucket', async (c) => {
    const caller = await callerOf(backend, c.req.raw)
    const { path, seconds } = await recordIn(c.req.raw)
    if (typeof path !== 'string' || !isDuration(seconds))
      throw malformed('A path is needed, and seconds up to an hour')
    const [file] = await asCaller(
      sql,
      caller,
      (sql) => sql<StoredFile[]>`
      select id from storage.files where bucket = ${c.req.param('bucket')} and path = ${path}`,
    )
    if (!file) throw notFound()
    return c.json({ url: `/storage/v1/signed/${ticketFor(settings.tokenSecret, file.id, seconds)}` })
  })

  app.get('/storage/v1/signed/:ticket', async (c) => {
    const id = readTicket(settings.tokenSecret, c.req.param('ticket'))
    const [file] = id
      ? await sql<
          StoredFile[]
        >`select id, path, content_type, size::float8 from storage.files where id = ${id}`
      : []
    if (!file) throw notFound()
    return answerWith(settings.dataDir, file, c.req.raw, 'private')
  })

  return app
}

/** Allows up to an hour, because a signed link keeps working after a person loses the right to see the file. */
const isDuration = (seconds: unknown): seconds is number =>
  Number.isInteger(seconds) && Number(seconds) > 0 && Number(seconds) <= 3600

/** Returns the bucket and the path in a URL. */
function objectIn(url: string) {
  const [bucket = '', ...path] = new URL(url).pathname.split('/').slice(4).map(decoded)
  const known = Object.hasOwn(buckets, bucket) ? buckets[bucket]! : null
  if (!known || !isPath(path.join('/'))) throw badName()
  return { ...known, bucket, path: path.join('/') }
}

function decoded(part: string): string {
  try {
    return decodeURIComponent(part)
  } catch {
    throw badName()
  }
}

/** Checks the row rules before the upload, so that a refused file takes no bandwidth and no disk space. */
async function rehearse(backend: Backend, caller: Caller, file: NewFile, overwrite: boolean) {
  const allowed = new Error()
  const attempt = () =>
    asCaller(backend.sql, caller, async (sql) => {
      await writeRow(sql, file, overwrite)
      throw allowed // rolls the transaction back
    })
  await orReplacing(overwrite, attempt).catch((error) => {
    if (error !== allowed) throw refusedRow(error)
  })
}

async function store(backend: Backend, caller: Caller, file: NewFile, overwrite: boolean) {
  try {
    await orReplacing(overwrite, () => write(backend, caller, file, overwrite))
  } catch (error) {
    await discard(backend.settings.dataDir, file.id)
    throw refusedRow(error)
  }
  if (overwrite) await clearRemoved(backend)
}

/** Retries once if two simultaneous uploads both found the path free. The later one then replaces the file. */
const orReplacing = (overwrite: boolean, attempt: () => Promise<unknown>): Promise<unknown> =>
  attempt().catch((error) => {
    if (overwrite && error.code === '23505') return attempt()
    throw error
  })

/** Commits the row only after the file has its final name, so that both appear together. */
const write = ({ sql, settings }: Backend, caller: Caller, file: NewFile, overwrite: boolean) =>
  asCaller(sql, caller, async (sql) => {
    await writeRow(sql, file, overwrite)
    await keep(settings.dataDir, file.id)
  })

async function writeRow(sql: ISql, file: NewFile, overwrite: boolean) {
  const { bucket, path, ...version } = file
  const { count } = overwrite
    ? await sql`
        update storage.files set ${sql(version)}, updated_at = now() where bucket = ${bucket} and path = ${path}`
    : { count: 0 }
  if (!count) await sql`insert into storage.files ${sql({ ...file })}`
}
