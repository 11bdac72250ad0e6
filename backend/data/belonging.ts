/** Tells accounts of coaches and trainees, also former ones, from those that belong to nobody here. */
import type { Sql } from 'postgres'
import type { Caller } from '../backend.ts'
import { asCaller } from '../database/transaction.ts'

type Person = Extract<Caller, { role: 'signed_in' }>

/** In ms. */
const REMEMBERED = 60_000

/**
 * Returns a function that asks the database at most once a minute for each signed-in device, because the database refuses
 * one that was signed out, and the person's other devices must not share that refusal. `isOfMembers`: the request would be
 * refused to anybody else. Then a "no" counts for a second only, because a coach may have added the person since.
 */
export function belonging(sql: Sql): (caller: Person, isOfMembers: boolean) => Promise<boolean> {
  const answers = new Map<string, { belongs: Promise<boolean>; at: number }>()
  let clearedAt = Date.now()

  return async (caller, isOfMembers) => {
    const now = Date.now()
    if (now - clearedAt > REMEMBERED) {
      answers.clear()
      clearedAt = now
    }
    const device = caller.session ?? caller.email
    const last = answers.get(device)
    if (last && (!isOfMembers || now - last.at < 1000 || (await last.belongs))) return last.belongs
    const belongs = asCaller(sql, caller, async (sql) => (await sql`select belongs_here() as yes`)[0]!.yes)
    answers.set(device, { belongs, at: now })
    belongs.catch(() => answers.delete(device))
    return belongs
  }
}
