/**
 * Creates `sb`, the client library that pages and server functions use for all access to the backend.
 *
 * In a browser, requests are sent as the person who is signed in on this device. In a server function, they are sent
 * with the server key.
 */
import { Listening } from './listen.ts'
import { type Answer, type Connection, type PlainRequest, type RequestOptions, send } from './request.ts'
import type { Procedures, Tables } from './schema.ts'
import { type AddressListener, type SessionListener, Sessions, type Store } from './session.ts'
import { Bucket, withLinksTo } from './storage.ts'
import { Call, type Change, Table, type TableName } from './tables.ts'

export { type Answer, type Failure, NOT_ALLOWED, serverTime } from './request.ts'
export type { Procedures, Tables } from './schema.ts'
export type { Session, SessionEvent } from './session.ts'
export type { Change, Condition, NewRow, Picked } from './tables.ts'

interface ConnectOptions {
  /** The backend's address, without a trailing slash. */
  url: string
  /** The publishable key on pages, the server key in functions. */
  key: string
  store?: Store
  /** Replaces `fetch`. Server functions use this to call the backend within the same process. */
  fetch?: typeof fetch
  /** Replaces the default timeout of requests, in seconds. */
  timeout?: number
  /** Called when a mailed link would replace the signed-in person with somebody else. By default, it may not. */
  mayReplace?: (here: string, coming: string) => Promise<boolean>
}

type ProcedureName = keyof Procedures & string
type Arguments<P extends ProcedureName> = Procedures[P]['args']
/** Makes `args` optional for procedures without required arguments. */
type Given<P extends ProcedureName> =
  object extends Arguments<P> ? [args?: Arguments<P>] : [args: Arguments<P>]
type DataOf<Request> = Request extends PromiseLike<Answer<infer Data>> ? Data : never
/** The answers to several changes, in their order. */
export type DataOfAll<Changes> = { -readonly [Index in keyof Changes]: DataOf<Changes[Index]> }

export type Client = ReturnType<typeof connect>

export function connect({
  url,
  key,
  store = browserStore(),
  fetch: customFetch,
  timeout,
  mayReplace = async () => false,
}: ConnectOptions) {
  const ask = <T>(path: string, options: RequestOptions) =>
    send<T>(url + path, options, { fetcher: customFetch })
  const sessions = new Sessions(ask, store ?? memory(), mayReplace)
  const isPage = store !== undefined || 'document' in globalThis

  /**
   * Sends a request as the signed-in person. A new password, a new address or a deleted account can end a token early.
   * The request is then sent again with a renewed token. If the token can't be renewed, the session has ended, and
   * `onChange` listeners are called. After `waitFor`, the request waits until the same person has signed in again.
   */
  async function fetchWithToken(path: string, request: PlainRequest = {}): Promise<Response> {
    const session = await sessions.validSession()
    const attempt = (token = isPage ? null : key) => {
      const headers: Record<string, string> = { apikey: key, ...request.headers }
      if (token) headers.authorization = `Bearer ${token}`
      return (customFetch ?? fetch)(url + path, { ...request, headers })
    }
    const answer = await attempt(session?.access_token)
    if (!session || !(await isEnded(answer))) return answer
    const renewed = (await sessions.renewRefused(session)) ?? (await sessions.sessionAfterReturn(session))
    return renewed ? attempt(renewed.access_token) : answer
  }
  const connection: Connection = {
    url,
    fetch: fetchWithToken,
    ask: (path, options = {}) =>
      send(
        path,
        { ...options, seconds: options.seconds ?? timeout },
        {
          fetcher: fetchWithToken,
          signingIn: () => sessions.signingInAgain,
          transform: (text) => withLinksTo(url, text),
        },
      ),
  }
  const listening = new Listening(connection)
  const account = <T = null>(action: string, body: object) =>
    connection.ask<T>(`/auth/v1/accounts/${action}`, { body })

  return {
    from: <T extends TableName>(table: T) => new Table(connection, table),

    /** Calls a database procedure with named arguments. */
    rpc: <P extends ProcedureName>(name: P, ...[args = {}]: Given<P>) =>
      new Call<Procedures[P]['result']>(connection, name, args),

    /**
     * Makes all changes or none: if one of them affects no row, it fails, and so do the others. Returns the answer of
     * each. Repeated with the same `entry`, it changes nothing more and returns the first answers. With a `sum` that this
     * person has stored within ten minutes under another `entry`, it fails and returns what that has stored.
     */
    transaction: <const Changes extends readonly Change[]>(
      changes: Changes,
      entry?: string,
      sum?: string,
    ): Promise<Answer<DataOfAll<Changes>>> =>
      connection.ask('/rest/v1/transaction', { body: { entry, sum, changes } }),

    /** Calls a server function. `seconds` is the timeout. */
    call: <T = unknown>(name: string, body: unknown = {}, seconds?: number): Promise<Answer<T>> =>
      connection.ask(`/functions/v1/${name}`, { body, seconds }),

    /** Sends any request to the backend as the signed-in person, and returns the plain `Response`. */
    fetch: fetchWithToken,

    storage: (bucket: string) => new Bucket(connection, bucket),

    /**
     * Calls `onRow` with each newly inserted row that the caller may read. Reconnects by itself. `read` must load the
     * existing rows: it is called once new rows are being received, at the start and after each interruption. The
     * channel's name is for the reader of the code only.
     */
    listen: <T extends TableName>(
      _channel: string,
      table: T,
      filter: Partial<Tables[T]['row']>,
      onRow: (row: Tables[T]['row']) => void,
      read?: () => unknown,
    ) => listening.open(table, filter as Record<string, string>, onRow as (row: object) => void, read),

    auth: {
      /** Returns the signed-in person with a valid token, or null. */
      session: () => sessions.current(),
      /** Calls back with the current session, then on each sign-in and sign-out in any tab. Returns an unsubscriber. */
      onChange: (listener: SessionListener) => sessions.onChange(listener),
      /** Calls back with the old and the new address when the signed-in person's address changes, in any tab. */
      onNewAddress: (listener: AddressListener) => sessions.onNewAddress(listener),
      /** `remember` keeps the session after the browser closes. Omitted: as chosen at the last sign-in here. */
      signIn: (email: string, password: string, remember?: boolean) =>
        sessions.signIn(email, password, remember),
      waitFor: (email: string) => sessions.waitFor(email),
      /** Mails a one-time link that opens the page `returnTo` and signs in there. */
      sendLink: (email: string, returnTo: string) =>
        ask<null>('/auth/v1/link', { body: { email, return_to: returnTo } }),
      renew: () => sessions.renew(),
      /** Ends the session on every device, or on this one alone. */
      signOut: (options?: { thisDevice?: boolean }) => sessions.signOut(options),
      setPassword: (password: string) => connection.ask<null>('/auth/v1/password', { body: { password } }),
      /** For server functions: returns the owner of a token. Fails if the account no longer exists. */
      userOf: (token: string) =>
        ask<{ email: string; lender: string | null; is_ending: boolean }>('/auth/v1/user', {
          headers: { authorization: `Bearer ${token}` },
        }),

      /** Manages other people's accounts. Needs the server key. */
      admin: {
        find: (email: string) => account<{ email: string; is_used: boolean } | null>('find', { email }),
        /** `set_by` is the address of whoever sets the password for the account's owner: by default, the platform's owner. */
        create: (email: string, password: string, set_by?: string) =>
          account('create', { email, password, set_by }),
        setPassword: (email: string, password: string, set_by?: string) =>
          account('set-password', { email, password, set_by }),
      },
    },
  }
}

/** Whether the token needs renewal. One "from the future" (PGRST303) doesn't: it becomes valid in a moment. */
const isEnded = async (answer: Response): Promise<boolean> =>
  answer.status === 401 && !(await answer.clone().text()).includes('PGRST303')

function browserStore(): Store | undefined {
  try {
    return globalThis.window && withRoom(window.localStorage, sessionStorage)
  } catch {
    return undefined // the browser forbids storage, so the session ends with this page
  }
}

/** Stores values on the device. If that is full, they are kept until the tab closes. */
const withRoom = (device: Store, tab: Store): Store => ({
  getItem: (name) => device.getItem(name) ?? tab.getItem(name),
  setItem(name, value) {
    tab.removeItem(name)
    try {
      device.setItem(name, value)
    } catch {
      device.removeItem(name)
      tab.setItem(name, value)
    }
  },
  removeItem(name) {
    device.removeItem(name)
    tab.removeItem(name)
  },
})

/** A store that lasts as long as the page or process. */
function memory(): Store {
  const kept = new Map<string, string>()
  return {
    getItem: (name) => kept.get(name) ?? null,
    setItem: (name, value) => void kept.set(name, value),
    removeItem: (name) => void kept.delete(name),
  }
}
