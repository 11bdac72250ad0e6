/**
 * Sends new rows to open pages. The database announces each inserted row by its id only. The row is then read with each
 * listener's own rights, so that they get it only if they may read it.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { Row } from 'postgres'
import { onFirstUseFor } from '../../domain/on-first-use.ts'
import type { Backend, Caller } from '../backend.ts'
import { asCaller } from '../database/transaction.ts'
import { Limiter } from '../limiter.ts'
import { logOf } from '../log.ts'
import { isEndedToken } from '../refusal.ts'
import type { EventStream } from './event-stream.ts'

/** The tables that announce new rows, with the columns that a page may filter by. */
export const announcedTables: Record<string, string[]> = {
  messages: ['coach_email', 'client_email'],
  group_messages: ['coach_email'],
  token_usage: ['coach_email'],
}

export interface Choice {
  table: string
  column: string
  value: string
}

export interface Listener extends EventStream {
  caller: Caller & { role: 'signed_in' }
  choices: Choice[]
}

/** Returns the hub that all listeners of this server share. */
export const hubOf = onFirstUseFor((backend: Backend) => new Hub(backend))

/** How many rows are read at once. Few enough for a page to receive them all before the next ones. */
const MOST_ROWS = 50
/** How many connections read rows for pages at once. The others are left for requests. */
const READERS = 4

/** The pages that get a new row next, and what passes it on to them. */
interface Receiver {
  name: string
  pages(): Listener[]
  pass(ids: number[]): Promise<void>
}

class Hub {
  readonly listeners = new Set<Listener>()
  /** The ids of rows that are waiting, by the receiver's name. */
  private readonly waiting = new Map<string, number[]>()
  private readonly readers = new Limiter(READERS)

  constructor(private readonly backend: Backend) {}

  /** Starts listening to the database. Returns a function that stops it. */
  async start(): Promise<() => Promise<void>> {
    const hear = (text: string) => {
      const { table, id } = JSON.parse(text)
      const pages = () =>
        [...this.listeners].filter(({ choices }) => choices.some((choice) => choice.table === table))
      this.inOrder(id, { name: table, pages, pass: (ids) => this.tell(table, ids) })
    }
    const endAll = () => {
      for (const listener of this.listeners) listener.end()
    }
    // `endAll` runs whenever the connection for notifications is established again. Pages then reconnect, and read the
    // rows they missed.
    const { unlisten } = await this.backend.sql.listen('inserted_rows', hear, endAll)
    return async () => {
      endAll()
      await unlisten().catch(() => {}) // the database may be gone already
      while (this.waiting.size) await wait(10)
    }
  }

  /** Each receiver waits only for its own rows. Those that arrive while it is busy are passed on together. */
  private async inOrder(id: number, { name, pages, pass }: Receiver) {
    const waiting = this.waiting.get(name)
    if (waiting) return waiting.push(id)
    const ids = [id]
    this.waiting.set(name, ids)
    while (ids.length) {
      const next = ids.splice(0, MOST_ROWS)
      if (!pages().length) continue
      await pass(next).catch((error) => {
        if (!isEndedToken(error)) logOf(this.backend)(`Sending new rows to open pages (${name})`, error)
        // The pages reconnect, with a new token if they can get one, and read the rows that they missed.
        for (const { end } of pages()) end()
      })
    }
    this.waiting.delete(name)
  }

  /** Passes new rows on to the devices with a page that chose them. */
  async tell(table: string, ids: number[]) {
    const { sql } = this.backend
    const rows = await sql`
      select id, ${sql(announcedTables[table]!)} from ${sql(table)} where id = any (${ids}) order by id`
    for (const row of rows) {
      const callers = [...this.listeners].filter(chose(table, row)).map(({ caller }) => caller)
      for (const [device, caller] of new Map(callers.map((caller) => [deviceOf(caller), caller]))) {
        const pages = () => [...this.listeners].filter(({ caller }) => deviceOf(caller) === device)
        const pass = (ids: number[]) => this.send(table, ids, caller, pages)
        this.inOrder(row.id, { name: `${table} ${device}`, pages, pass })
      }
    }
  }

  /** Sends rows to a device's pages. They have the same rights, so each row is read only once for all of them. */
  private async send(table: string, ids: number[], caller: Listener['caller'], pages: () => Listener[]) {
    const rows = await this.readers.run(() =>
      asCaller(
        this.backend.sql,
        caller,
        (sql) => sql`
        select ${sql(announcedTables[table]!)}, row_to_json(t)::text as row from ${sql(table)} t
        where id = any (${ids}) order by id`,
      ),
    )
    for (const page of pages()) {
      const events = rows
        .filter((row) => chose(table, row)(page))
        .map(({ row }) => `data: {"table":"${table}","row":${row}}\n\n`)
      if (events.length) page.send(Buffer.from(events.join('')))
    }
  }
}

const chose =
  (table: string, row: Row) =>
  ({ choices }: Listener) =>
    choices.some((choice) => choice.table === table && row[choice.column] === choice.value)

const deviceOf = ({ email, session }: Listener['caller']) => `${email} ${session}`
