/**
 * `sb`: the one way in which pages and server functions reach the backend.
 *
 * With a store (a browser's local storage) it speaks for whoever signed in on this device; without one, as
 * in a server function, for its key.
 */
import { Listening } from './listen.ts'
import { type Answer, type Connection, type PlainRequest, type Question, send } from './request.ts'
import type { Procedures, Tables } from './schema.ts'
import { type AddressListener, type SessionListener, Sessions, type Store } from './session.ts'
import { Bucket, withLinksTo } from './storage.ts'
import { Table, type TableName } from './tables.ts'

export type { Answer, Failure } from './request.ts'
export type { Procedures, Tables } from './schema.ts'
export type { Session, SessionEvent } from './session.ts'
export type { Condition, NewRow } from './tables.ts'

interface ConnectOptions {
  /** The backend's address, without a slash at the end. */
  url: string
  /** The publishable key on pages, the server key in functions. */
  key: string
  store?: Store
  /** What carries the questions. A server function's need not leave the process. */
  fetch?: typeof fetch
  /** Asked when a mailed link would sign in somebody else than who is signed in here. Without it, nobody changes. */
  mayReplace?: (here: string, coming: string) => Promise<boolean>
}

type ProcedureName = keyof Procedures & string
type Arguments<P extends ProcedureName> = Procedures[P]['args']
/** A procedure that needs nothing may be called with nothing. */
type Given<P extends ProcedureName> =
  object extends Arguments<P> ? [args?: Arguments<P>] : [args: Arguments<P>]

export type Client = ReturnType<typeof connect>

export function connect({
  url,
  key,
  store = browserStore(),
  fetch: carry,
  mayReplace = async () => false,
}: ConnectOptions) {
  const ask = <T>(path: string, question: Question) => send<T>(url + path, question, { by: carry })
  const sessions = new Sessions(ask, store ?? memory(), mayReplace)
  const isPage = store !== undefined || 'document' in globalThis

  /**
   * In the name of the one who signed in. His token may end before its time: with a new password, a new address,
   * or his account. Then the request goes out again with a renewed one; where none is to be had, his session has
   * ended, and whoever listens to `onChange` hears of it. If he is waited for, so does the request.
   */
  async function fetchAsHim(path: string, request: PlainRequest = {}): Promise<Response> {
    const session = await sessions.held()
    const attempt = (token = isPage ? null : key) => {
      const headers: Record<string, string> = { apikey: key, ...request.headers }
      if (token) headers.authorization = `Bearer ${token}`
      return (carry ?? fetch)(url + path, { ...request, headers })
    }
    const answer = await attempt(session?.access_token)
    if (!session || !(await isEnded(answer))) return answer
    const renewed = (await sessions.renewed(session)) ?? (await sessions.returned(session))
    return renewed ? attempt(renewed.access_token) : answer
  }
  const connection: Connection = {
    url,
    fetch: fetchAsHim,
    ask: (path, question = {}) =>
      send(path, question, {
        by: fetchAsHim,
        away: () => sessions.away,
        reading: (text) => withLinksTo(url, text),
      }),
  }
  const listening = new Listening(connection)
  const account = <T = null>(action: string, body: object) =>
    connection.ask<T>(`/auth/v1/accounts/${action}`, { body })

  return {
    from: <T extends TableName>(table: T) => new Table(connection, table),

    /** Calls a procedure of the database by its arguments' names. */
    rpc: <P extends ProcedureName>(name: P, ...[args]: Given<P>): Promise<Answer<Procedures[P]['result']>> =>
      connection.ask(`/rest/v1/rpc/${name}`, { body: args ?? {} }),

    /** Calls a server function: JSON in, JSON out. */
    call: <T = unknown>(name: string, body: unknown = {}, seconds?: number): Promise<Answer<T>> =>
      connection.ask(`/functions/v1/${name}`, { body, seconds }),

    /** Any request to the backend, as whoever is signed in, and its answer as it came. */
    fetch: fetchAsHim,

    storage: (bucket: string) => new Bucket(connection, bucket),

    /**
     * Hands over rows as they are inserted, as far as this caller may read them; reconnects by itself. What there is
     * already `read` reads: it is called when from then on each row is told, at the beginning and after each gap.
     * The channel's name tells who listens, and chooses nothing.
     */
    listen: <T extends TableName>(
      _channel: string,
      table: T,
      filter: Partial<Tables[T]['row']>,
      onRow: (row: Tables[T]['row']) => void,
      read?: () => unknown,
    ) => listening.open(table, filter as Record<string, string>, onRow as (row: object) => void, read),

    auth: {
      /** Who is signed in, with a token that is still good; null when nobody is. */
      session: () => sessions.current(),
      /** Tells who is signed in, then everybody who comes and goes, in other tabs too. Returns its end. */
      onChange: (listener: SessionListener) => sessions.onChange(listener),
      /** Tells the old and the new address when whoever is signed in got another one, in other tabs too. */
      onNewAddress: (listener: AddressListener) => sessions.onNewAddress(listener),
      /** Without `remember`: as whoever was here last wanted it. */
      signIn: (email: string, password: string, remember?: boolean) =>
        sessions.signIn(email, password, remember),
      waitFor: (email: string) => sessions.waitFor(email),
      /** Mails a link that signs in once, on the page that it returns to. */
      sendLink: (email: string, returnTo: string) =>
        ask<null>('/auth/v1/link', { body: { email, return_to: returnTo } }),
      renew: () => sessions.renew(),
      /** Ends the session on every device, or on this one alone. */
      signOut: (options?: { thisDevice?: boolean }) => sessions.signOut(options),
      setPassword: (password: string) => connection.ask<null>('/auth/v1/password', { body: { password } }),
      /** For server functions: whose token this is. An account that is gone is an error. */
      userOf: (token: string) =>
        ask<{ email: string }>('/auth/v1/user', { headers: { authorization: `Bearer ${token}` } }),

      /** Accounts of others: server key only. */
      admin: {
        find: (email: string) => account<{ email: string } | null>('find', { email }),
        create: (email: string, password: string) => account('create', { email, password }),
        setPassword: (email: string, password: string) => account('set-password', { email, password }),
        setEmail: (email: string, newEmail: string) => account('set-email', { email, new_email: newEmail }),
        remove: (email: string) => account('remove', { email }),
      },
    },
  }
}

/** A token from the future will be good in a moment, and a new one would be issued later still. */
const isEnded = async (answer: Response): Promise<boolean> =>
  answer.status === 401 && !(await answer.clone().text()).includes('PGRST303')

function browserStore(): Store | undefined {
  try {
    return globalThis.window?.localStorage
  } catch {
    return undefined // a browser that forbids storage: signing in lasts for this page
  }
}

/** Keeps the session as long as the program runs. */
function memory(): Store {
  const kept = new Map<string, string>()
  return {
    getItem: (name) => kept.get(name) ?? null,
    setItem: (name, value) => void kept.set(name, value),
    removeItem: (name) => void kept.delete(name),
  }
}
