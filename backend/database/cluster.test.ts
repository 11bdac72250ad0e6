import { execFile } from 'node:child_process'
import { chmod, mkdtemp, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import postgres from 'postgres'
import { expect, test, vi } from 'vitest'
import { type Cluster, localCluster, trimLog } from './cluster.ts'

test('a renamed data folder keeps its database, and a copied folder gets a separate one', async () => {
  const parent = await mkdtemp(join(tmpdir(), 'moving-'))
  await chmod(parent, 0o755) // the user who runs PostgreSQL needs access
  const ask = async ({ url }: Cluster, question: string) => {
    const sql = postgres(url, { max: 1 })
    const rows = await sql.unsafe(question).finally(() => sql.end())
    return rows.map((row) => row.name)
  }
  const started: Cluster[] = []
  const start = async (name: string) => {
    const cluster = await localCluster(join(parent, name))
    started.push(cluster)
    return cluster
  }
  try {
    const first = await start('first')
    await ask(first, `create table kept as select 'of the first' as name`)
    await first.stop()
    await rename(join(parent, 'first'), join(parent, 'renamed'))
    const renamed = await start('renamed')
    expect(await ask(renamed, 'table kept')).toEqual(['of the first'])

    await ask(renamed, 'checkpoint')
    await promisify(execFile)('cp', ['-a', join(parent, 'renamed'), join(parent, 'copy')])
    const copy = await start('copy')
    await ask(copy, `update kept set name = 'of the copy'`)
    expect(await ask(renamed, 'table kept')).toEqual(['of the first'])
    await copy.stop()
    expect(await ask(renamed, 'table kept')).toEqual(['of the first'])
  } finally {
    for (const cluster of started) await cluster.stop()
    await rm(parent, { recursive: true, force: true })
  }
})

test('a server that dies is started again', async () => {
  const dataDir = await mkdtemp(join(tmpdir(), 'dying-'))
  await chmod(dataDir, 0o755)
  const cluster = await localCluster(dataDir)
  const sql = postgres(cluster.url, { max: 1, backoff: 0.2 })
  try {
    await sql`create table kept as select 1`
    process.kill(
      Number.parseInt(await readFile(join(dataDir, 'postgres/postmaster.pid'), 'utf8'), 10),
      'SIGKILL',
    )
    await vi.waitFor(() => sql`table kept`, { timeout: 30_000, interval: 200 })
  } finally {
    await sql.end()
    await cluster.stop()
    await rm(dataDir, { recursive: true, force: true })
  }
})

test('a long log is cut down to its end, and a short one stays whole', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'log-'))
  const log = join(folder, 'server.log')
  await writeFile(join(folder, 'postgres.json'), JSON.stringify({ folder })) // tells where the log is
  await writeFile(log, `${'x'.repeat(11 * 2 ** 20)}the end`)
  await trimLog(folder)
  const kept = await readFile(log, 'utf8')
  expect([kept.length, kept.endsWith('xthe end')]).toEqual([2 ** 20, true])
  await trimLog(folder)
  expect(await readFile(log, 'utf8')).toBe(kept)
  await rm(folder, { recursive: true })
})
