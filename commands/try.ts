/**
 * `tsx commands/try.ts <folder> <port>`: starts a separate trial copy of the whole system. With DATABASE_URL set, it
 * creates a new database on that server, and deletes it when the copy stops.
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
