/**
 * Sends new rows to open pages. The database announces each inserted row by its id only. The row is then read with each
 * listener's own rights, so that they get it only if they may read it.
 */
import type { Backend, Caller } from '../backend.ts'
import { asCaller } from '../database/transaction.ts'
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

const hubs = new WeakMap<Backend, Hub>()

/** Returns the hub that all listeners of this server share. */
export function hubOf(backend: Backend): Hub {
  const hub = hubs.get(backend) ?? new Hub(backend)
  hubs.set(backend, hub)
  return hub
}

class Hub {
  readonly listeners = new Set<Listener>()
  /** The end of a chain that sends one row at a time, so that chat messages arrive in the order they were written. */
  private last = Promise.resolve()

  constructor(private readonly backend: Backend) {}

  /** Starts listening to the database. Returns a function that stops it. */
  async start(): Promise<() => Promise<void>> {
    const log = logOf(this.backend)
    const hear = (text: string) => {
      const { table, id } = JSON.parse(text)
      this.last = this.last
        .then(() => this.tell(table, id))
        .catch((error) => {
          log(`Sending a new row of ${table} to open pages`, error)
          // The pages reconnect, and read the row that they missed.
          for (const { end } of this.listenersTo(table)) end()
        })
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
      await this.last
    }
  }

  private listenersTo(table: string): Listener[] {
    return [...this.listeners].filter(({ choices }) => choices.some((choice) => choice.table === table))
  }

  async tell(table: string, id: number) {
    const { sql } = this.backend
    const columns = announcedTables[table]
    if (!columns || !this.listenersTo(table).length) return
    const [row] = await sql`select ${sql(columns)} from ${sql(table)} where id = ${id}`
    if (!row) return // deleted already
    const chose = ({ choices }: Listener) =>
      choices.some((choice) => choice.table === table && row[choice.column] === choice.value)
    await Promise.all(
      byDevice([...this.listeners].filter(chose)).map(async (pages) => {
        const [readable] = await asCaller(
          sql,
          pages[0]!.caller,
          (sql) => sql<{ row: string }[]>`
          select row_to_json(t)::text as row from ${sql(table)} t where id = ${id}`,
        ).catch((error) => {
          if (!isEndedToken(error)) logOf(this.backend)(`Sending a new row of ${table} to a page`, error)
          for (const { end } of pages) end() // the page reconnects, with a new token if it can get one
          return []
        })
        if (!readable) return
        const event = Buffer.from(`data: {"table":"${table}","row":${readable.row}}\n\n`)
        for (const { send } of pages) send(event)
      }),
    )
  }
}

/** Groups open pages by signed-in device. Pages on one device have the same rights, so a row is read once for all. */
function byDevice(listeners: Listener[]): Listener[][] {
  const devices = new Map<string, Listener[]>()
  for (const listener of listeners) {
    const { email, session } = listener.caller
    const device = `${email} ${session}`
    devices.set(device, [...(devices.get(device) ?? []), listener])
  }
  return [...devices.values()]
}
