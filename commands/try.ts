/**
 * A whole copy of the system for trying things out beside others: `tsx commands/try.ts <folder> <port>`.
 * With DATABASE_URL set, its database is a new one on that server, and goes when the copy ends.
 */
import { mkdirSync } from 'node:fs'
import { resolve } from 'node:path'
import { install, openTown } from '../tests/town.ts'
import { buildPages } from './build.ts'

const folder = resolve(process.argv[2] ?? '.data-try')
mkdirSync(folder, { recursive: true })
const pages = resolve(folder, 'dist')
await buildPages(pages)
const installation = await install(folder)
const town = await openTown(installation, { port: Number(process.argv[3] ?? 0), pages })
console.log(town.url)
for (const { role, email, password } of town.accounts)
  console.log(role.padEnd(10), email.padEnd(28), password)
for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, async () => {
    await town.stop()
    await installation.database.drop()
    process.exit(0)
  })
}
