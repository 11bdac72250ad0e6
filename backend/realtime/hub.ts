/**
 * Tells pages of new rows. The database announces each inserted row by its id; whoever listens gets the row
 * only if he may read it, and so it is read again with his own rights.
 */
import type { Backend, Caller } from '../backend.ts'
import { isEndedToken } from '../data/refusal.ts'
import { asCaller } from '../database/transaction.ts'
import { logOf } from '../log.ts'
import type { Line } from './line.ts'

/** The tables that announce their rows, with the columns a page may choose by. */
export const announced: Record<string, string[]> = {
  messages: ['coach_email', 'client_email'],
  group_messages: ['coach_email'],
}

export interface Choice {
  table: string
  column: string
  value: string
}

export interface Listener extends Line {
  caller: Caller & { role: 'signed_in' }
  choices: Choice[]
}

const hubs = new WeakMap<Backend, Hub>()

/** The one place of a server where its listeners meet. */
export function hubOf(backend: Backend): Hub {
  const hub = hubs.get(backend) ?? new Hub(backend)
  hubs.set(backend, hub)
  return hub
}

class Hub {
  readonly listeners = new Set<Listener>()
  /** One row after the other, so that a chat's lines arrive in the order in which they were written. */
  private last = Promise.resolve()

  constructor(private readonly backend: Backend) {}

  /** Begins to listen; gives what ends it. */
  async start(): Promise<() => Promise<void>> {
    const log = logOf(this.backend)
    const hear = (text: string) => {
      const { table, id } = JSON.parse(text)
      this.last = this.last
        .then(() => this.tell(table, id))
        .catch((error) => log(`A new row of ${table}, which reached nobody`, error))
    }
    const endAll = () => {
      for (const listener of this.listeners) listener.end()
    }
    // Heard by the database again after a gap: each page comes back, and reads what it was not told.
    const { unlisten } = await this.backend.sql.listen('inserted_rows', hear, endAll)
    return async () => {
      endAll()
      await unlisten().catch(() => {}) // the database may be gone already
      await this.last
    }
  }

  private async tell(table: string, id: number) {
    const { sql } = this.backend
    const columns = announced[table]
    if (
      !columns ||
      ![...this.listeners].some(({ choices }) => choices.some((choice) => choice.table === table))
    )
      return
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
          if (!isEndedToken(error)) throw error
          for (const { end } of pages) end() // the page asks again, and gets a new token or learns that it has none
          return []
        })
        if (!readable) return
        const event = Buffer.from(`data: {"table":"${table}","row":${readable.row}}\n\n`)
        for (const { send } of pages) send(event)
      }),
    )
  }
}

/** The open pages of each signed-in device: what one of them may read, so may the others. */
function byDevice(listeners: Listener[]): Listener[][] {
  const devices = new Map<string, Listener[]>()
  for (const listener of listeners) {
    const { email, session } = listener.caller
    const device = `${email} ${session}`
    devices.set(device, [...(devices.get(device) ?? []), listener])
  }
  return [...devices.values()]
}
