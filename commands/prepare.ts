/** What `npm start` and `npm run dev` do before the server answers, and what they say about it. */
import postgres from 'postgres'
import { Advice } from '../backend/advice.ts'
import { migrate } from '../backend/database/migrate.ts'
import { doubtsAboutCoaches, doubtsAboutFoods } from '../backend/doubts.ts'
import type { Settings } from '../backend/settings.ts'
import { closeExample } from '../example/close.ts'
import { accountsFile, exampleAccountsIn, fillExample, isEmpty } from '../example/example.ts'
import { fillLibraries } from './libraries.ts'

/** Brings the database up to date and fills an empty one. Returns what its owner should know. */
export async function prepareDatabase(settings: Settings): Promise<string[]> {
  const sql = postgres(settings.databaseUrl, { max: 4, connection: { jit: 'off' }, onnotice: () => {} })
  try {
    const applied = await migrate(sql)
    if (applied.length) console.log(`Database: ${applied.length} migrations applied.`)
    await fillLibraries(sql)
    if (!settings.development)
      return [
        ...(await closeExample(sql, settings)),
        ...(await doubtsAboutCoaches(sql)),
        ...(await doubtsAboutFoods(sql)),
      ]
    if (await isEmpty(sql)) await fillExample(sql, settings)
    return []
  } finally {
    await sql.end()
  }
}

export function printAccounts(settings: Settings) {
  const accounts = exampleAccountsIn(settings)
  if (!accounts.length) return
  console.log(`  Example accounts (${accountsFile(settings)}):`)
  for (const { role, email, password } of accounts) {
    console.log(`  ${role.padEnd(14)} ${email.padEnd(34)} ${password}`)
  }
  console.log()
}

/** Prints what to do about a failed start, or the error itself. */
export function printFailure(error: unknown, settings: Settings) {
  const advice = adviceOn(error as { code?: string; message?: string }, settings)
  console.error(advice ?? (error instanceof Advice ? `\n${error.message}` : error))
}

function adviceOn(
  { code, message = '' }: { code?: string; message?: string },
  { port, databaseUrl }: Settings,
): string | null {
  // Vite has only words for it.
  if (code === 'EADDRINUSE' || /^Port \d+ is already in use/.test(message))
    return `Port ${port} is taken. Choose another one: PORT=3001`
  if (code === 'ECONNREFUSED' || code === 'ENOTFOUND')
    return `No PostgreSQL answers at ${new URL(databaseUrl).host}, which DATABASE_URL names.`
  return null
}
