/**
 * Does the work of one button press in one transaction, and only once.
 *
 * An answer can get lost after the work was done. The page then sends the request again with the same key (`entry`), made
 * when the button was pressed. The first answer is stored together with the work, and a repeated request gets it.
 */
import type { Sql, TransactionSql } from 'postgres'
import type { Caller } from '../backend.ts'
import { asCaller, inOwnTime, limitRest, setCaller, transact } from '../database/transaction.ts'
import { malformed, Refusal } from '../refusal.ts'
import type { Names } from './catalogue.ts'
import { LONGEST, tooLong } from './large-answers.ts'
import { call } from './procedure.ts'
import { NO_VALUE, queryFor } from './queue.ts'
import { type ClientQuery, type Statement, statementsFor } from './statement.ts'

/** Far more than any page sends. They run one after the other, on a connection of their own. */
export const MOST_CHANGES = 50

/**
 * Runs `work` with the caller's rights, or returns the answer that this press got before. `work` returns JSON. Without a
 * key, and for callers without an address, a repeated request does the work again. Refuses a `sum` of money that the caller
 * has just stored under another key, so that the page can ask whether it is the same money.
 */
export function once(
  sql: Sql,
  caller: Caller,
  { entry, sum }: { entry?: unknown; sum?: unknown },
  work: (sql: TransactionSql, timeLimit?: string) => Promise<Buffer>,
): Promise<Buffer> {
  const { email } = caller
  if (!email || !entry) return asCaller(sql, caller, work)
  const [key, money] = [String(entry), sum ? String(sum) : null]
  return transact(sql, async (sql, timeLimit) => {
    if (timeLimit) await sql`select set_config('statement_timeout', ${timeLimit}, true)`
    const [before] = await sql`
      select entry = ${key}::text::uuid as is_same, answer::text, extract(epoch from clock_timestamp() - at)::float as ago
      from private.known_press(${email}, ${key}::text::uuid, ${money}::text::uuid)`
    await setCaller(sql, caller, timeLimit) // also before a stored answer: the device may have been signed out
    if (before?.is_same === false) {
      const stored = { answer: JSON.parse(before.answer), ago: before.ago }
      throw new Refusal(409, 'same_sum', 'The same sum has just been stored', { stored })
    }
    if (before?.answer) return Buffer.from(before.answer)
    if (before?.is_same) throw new Refusal(409, 'closed', 'The page has given this press up')
    const answer = await work(sql, timeLimit)
    await sql`reset role`
    // Without a transaction id, no row was changed or locked. Such a refusal isn't kept: the next try may succeed.
    await sql`
      insert into private.presses (caller_email, entry, answer, sum)
      select ${email}, ${key}::text::uuid, ${answer.toString()}::text::jsonb, ${money}::text::uuid
      where pg_current_xact_id_if_assigned() is not null`
    return answer
  })
}

/** A change as the client sent it: a query on a table, or a procedure call. Nothing in it has been checked. */
export interface Change extends ClientQuery {
  table?: unknown
  action?: unknown
  procedure?: unknown
  args?: unknown
}

/** Returns the SQL for a change. */
export function statementsOf(
  names: Names,
  { table, action, procedure, args, ...query }: Change,
): Statement[] {
  if (procedure) return [call(names, String(procedure), Object(args))]
  if (action === 'select') throw malformed('A transaction only changes rows')
  return statementsFor(names, String(table), String(action), query)
}

/**
 * Makes the changes in their order, and returns a list with the answer to each. Throws if one of them affects no row. One
 * statement may have a time limit of its own, unless the server is busy (`isHurried`).
 */
export async function changeAll(
  sql: TransactionSql,
  caller: Caller,
  changes: Statement[][],
  isHurried: boolean,
): Promise<Buffer> {
  const answers: Buffer[] = []
  let size = 0
  const slow =
    isHurried || caller.role === 'server' ? undefined : changes.flat().find(({ timeLimit }) => timeLimit)
  for (const statements of changes) {
    const lists: Buffer[] = []
    let affected = 0
    for (const statement of statements) {
      await limitRest(sql)
      const run = async () => queryFor(sql, caller, statement)
      const rows = await (statement === slow ? inOwnTime(sql, slow.timeLimit!, run) : run())
      if (rows[0]) lists.push(rows[0][0] ?? NO_VALUE)
      else affected += rows.count
      size += rows[0]?.[0]?.length ?? 0
      if (size > LONGEST && caller.role !== 'server') throw tooLong()
    }
    const answer = lists.length ? joined(lists) : NO_VALUE
    const isDone = lists.length ? answer.toString() !== '[]' : affected > 0
    if (!isDone) throw new Refusal(403, '42501', 'A change in the transaction affected no row')
    answers.push(answer)
  }
  return Buffer.from(`[${answers.join()}]`)
}

/** Joins the lists that several statements returned into one. */
export function joined(lists: Buffer[]): Buffer {
  if (lists.length === 1) return lists[0]!
  const inner = lists.map((list) => list.toString().slice(1, -1)).filter((list) => list.trim())
  return Buffer.from(`[${inner.join()}]`)
}
