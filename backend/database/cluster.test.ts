import { execFile } from 'node:child_process'
import { chmod, mkdtemp, rename, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import postgres from 'postgres'
import { expect, test } from 'vitest'
import { type Cluster, localCluster } from './cluster.ts'

test('a renamed data folder keeps its database, and a copy of it has one of its own', async () => {
  const parent = await mkdtemp(join(tmpdir(), 'moving-'))
  await chmod(parent, 0o755) // the user who runs PostgreSQL passes through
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
}, 60_000)
