/**
 * Tables and procedures over HTTP. Every query runs with the caller's own database role and email address, and the row
 * rules decide what it may read and change.
 *
 *   POST   /rest/v1/<table>/<action>   select, insert, upsert, update or delete; the body is a `ClientQuery`
 *   POST   /rest/v1/rpc/<procedure>    the body is a record of arguments
 *   POST   /rest/v1/transaction        `{ entry, sum, changes }`: all changes or none
 *   POST   /rest/v1/<table>            inserts the rows in the body
 *   DELETE /rest/v1/<table>?id=gt.0    deletes the rows that match the URL's conditions
 *
 * The last two are for programs that load data without the client library.
 *
 * On its way to the database, a request can wait or be repeated in these places, in this order. Each names what the sender
 * reads if it took too long or too many were waiting:
 *
 *   `rowsLimit`          (large-bodies.ts)  a body of over 64 KB arrives, then waits for memory. 408 after 30 s, 429 with
 *                                           200 waiting for one account
 *   `afterMove`          (moves.ts)         repeats for 20 s what concerns somebody whose address is changing, and what was
 *                                           too slow for a busy server. Then the last refusal: 400 (`MOVED`) or 504
 *   `accounts`           (below)            eight requests of one account at once. 429 with 200 waiting
 *   `visitors.ts`                           one at a time of people who don't belong here, the newest first. 429 for the
 *                                           oldest of 1,000, 504 for a query of over 5 s
 *   `retryDuringOutage`  (below)            repeats reads for 10 s while the database restarts. Then 503
 *   `queueFor`           (queue.ts)         waits for a connection. Has no limit of its own
 *   `leavingRoom`        (transaction.ts)   on a busy server, ends a query after 50 ms. `afterMove` repeats it
 *   `retryDeadlock`      (transaction.ts)   repeats a transaction once. Then 400 (`40P01`)
 *
 * Any query of over 5 s, or one that waits that long for a locked row, is a 504. Too many requests for the self-serve track
 * from one network are a 429 before all this.
 */
import type { ServerResponse } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import { storedAddress } from '../../domain/address.ts'
import type { Backend, Caller } from '../backend.ts'
import { KB, lengthOf, recordOf, textIn } from '../body.ts'
import { compressed } from '../compression.ts'
import type { Answerer } from '../cors.ts'
import { errorHandler } from '../error-handler.ts'
import { callerOf } from '../identity/caller.ts'
import { rowsLimit } from '../large-bodies.ts'
import { PersonalLimiters } from '../limiter.ts'
import { logOf } from '../log.ts'
import { isTooOften, TOO_OFTEN_TODAY } from '../network.ts'
import { isOutage, malformed, nothingHere, Refusal } from '../refusal.ts'
import { belonging } from './belonging.ts'
import { Catalogue } from './catalogue.ts'
import { tooLong, trackUnread, withLengthLimit } from './large-answers.ts'
import { followMoves } from './moves.ts'
import { type Change, changeAll, joined, MOST_CHANGES, once, statementsOf } from './press.ts'
import { call } from './procedure.ts'
import { NO_VALUE, queueFor } from './queue.ts'
import { type ClientQuery, list, record, type Statement, statementsFor } from './statement.ts'
import { applicants, strangers, visitors } from './visitors.ts'

/** How long to retry a read that a database restart interrupted, in ms. */
const TIMEOUT = 10_000

/**
 * How many requests of one account are processed at once, so that they don't slow down everybody else's. Enough for a page
 * that loads many tables: most reads take a few milliseconds.
 */
export const AT_ONCE = 8

/**
 * Per network. Requests for the self-serve track share a daily quota of 200, and visitors can send them in anyone's name.
 * One network may use half of it: a mobile carrier puts hundreds of phones behind one address.
 */
const TRACK_REQUESTS_PER_DAY = 100

/** In bytes. Enough for the longest form of somebody who doesn't belong here yet. */
const MOST_OF_STRANGERS = 16 * KB

type Env = Parameters<Answerer>[1]

/** Answers most of the server's requests, so it uses no router: routing alone would be a tenth of the work. */
export function dataInterface(backend: Backend): (request: Request, env?: Env) => Promise<Response> {
  const { sql, settings } = backend
  const failed = errorHandler(backend)
  const log = logOf(backend)
  const catalogue = new Catalogue(sql)
  const queue = queueFor(sql)
  const accounts = new PersonalLimiters(AT_ONCE)
  const belongs = belonging(sql)
  return (request, env) => answerTo(request, env).catch((error) => failed(error, request))

  async function answerTo(request: Request, env?: Env): Promise<Response> {
    const caller = await callerOf(backend, request)
    const results = await resultsFor(caller, request)
    // After the work: what the page presses next is newer than what it has just saved or read. `date` has only seconds.
    env?.outgoing.setHeader('server-time', new Date().toISOString())
    if (!results) return new Response(null, { status: 204 })
    if (env && caller.email) trackUnread(caller.email, sizeOf(results), env.outgoing as ServerResponse)
    return compressed(request, joined(results), json)
  }

  async function resultsFor(caller: Caller, request: Request): Promise<Buffer[] | null> {
    const [, , , , , ...path] = request.url.split('?', 1)[0]!.split('/')
    const [name, procedure = ''] = path
    const isTransaction = name === 'transaction'
    if (name === 'rpc' && caller.role === 'guest') limitTrackRequests(request, procedure) // without waiting for the body
    if (caller.role !== 'server' && !(await isMember(caller, request, isTransaction))) {
      if (isTransaction) throw new Refusal(403, '42501', 'Only coaches and trainees can send a transaction')
      // The body first, or a few slow visitors would keep the others waiting.
      const body = await textIn(request, MOST_OF_STRANGERS)
      const crowd =
        caller.role !== 'guest' ? strangers : procedure === 'request_freelancer' ? applicants : visitors
      const inCrowd = (body: string) =>
        crowd.run(request.signal, (timeLimit) => resultsAs({ ...caller, timeLimit }, request, path, body))
      // Each account has its own queue too, or a few of them would fill the one that all strangers share.
      return followMoves(sql, caller, body, (body) => accounts.run(caller.email, () => inCrowd(body)))
    }
    const sender = { dataDir: settings.dataDir, person: caller.email ?? 'server' }
    const inTurn = (body: string) => accounts.run(caller.email, () => resultsAs(caller, request, path, body))
    return rowsLimit.run(request, sender, (body) => followMoves(sql, caller, body, inTurn))
  }

  async function isMember(caller: Caller, request: Request, isTransaction: boolean): Promise<boolean> {
    if (caller.role !== 'signed_in') return false
    const isOfMembers = isTransaction || lengthOf(request, Infinity) > MOST_OF_STRANGERS
    return retryDuringOutage(() => belongs(caller, isOfMembers))
  }

  /** Returns one JSON text per statement, or null if the caller asked for no rows back. */
  async function resultsAs(
    caller: Caller,
    request: Request,
    [name = '', action, more]: string[],
    sent: string,
  ): Promise<Buffer[] | null> {
    if (request.method === 'DELETE' && !action) {
      return ask(caller, name, 'delete', { where: conditionsIn(request.url) })
    }
    if (request.method !== 'POST' || more !== undefined) throw nothingHere(request.url)
    const body = recordOf(sent)
    if (name === 'transaction') return [await transact(caller, body, request)]
    if (!action) return ask(caller, name, 'insert', { rows: body })
    if (name !== 'rpc') return ask(caller, name, action, body)
    // People who have proved their address can always ask for themselves.
    const isForOthers = () => storedAddress(String(body.p_email)) !== caller.email
    if (action === 'request_freelancer' && caller.role === 'signed_in' && isForOthers())
      limitTrackRequests(request, action)
    const statement = await catalogue.use((names) => call(names, action, body))
    return runMeasured({ timeLimit: statement.timeLimit, ...caller }, [statement])
  }

  async function transact(caller: Caller, sent: Record<string, unknown>, request: Request) {
    const all = list(sent.changes, 'changes').map((change) => record(change) as Change)
    if (all.length > MOST_CHANGES) throw malformed('changes: too many')
    for (const { procedure } of all) limitTrackRequests(request, String(procedure))
    const statements = await catalogue.use((names) => all.map((change) => statementsOf(names, change)))
    return once(sql, caller, sent, (sql, timeLimit) => changeAll(sql, caller, statements, !!timeLimit))
  }

  function limitTrackRequests(request: Request, procedure: string) {
    if (procedure !== 'request_freelancer') return
    if (isTooOften(settings, request, procedure, TRACK_REQUESTS_PER_DAY, 'day'))
      throw new Refusal(429, 'too_often', TOO_OFTEN_TODAY)
  }

  async function ask(caller: Caller, name: string, action: string, query: ClientQuery) {
    const statements = () => catalogue.use((names) => statementsFor(names, name, action, query))
    if (action !== 'select') {
      const results = await queue(caller, await statements())
      return query.columns === undefined ? null : results
    }
    return retryDuringOutage(async () => runMeasured(caller, await statements()))
  }

  /** Refuses a very long answer. Server functions read the rows of many people, so their answers have no limit. */
  async function runMeasured(caller: Caller, statements: Statement[]): Promise<Buffer[]> {
    if (caller.role === 'server') return queue(caller, statements)
    const results = await queue(caller, statements.map(withLengthLimit))
    if (results.includes(NO_VALUE)) throw tooLong()
    return results
  }

  async function retryDuringOutage<T>(read: () => Promise<T>): Promise<T> {
    const until = Date.now() + TIMEOUT
    while (true) {
      try {
        return await read()
      } catch (error) {
        if (!isOutage(error) || Date.now() > until) throw error
        log('A read', error)
        await wait(100 + Math.random() * 200)
      }
    }
  }
}

const sizeOf = (results: readonly Buffer[]) => results.reduce((sum, { length }) => sum + length, 0)

const json = { headers: { 'content-type': 'application/json' } }

/** Turns `id=gt.0` into `['id', 'gt', '0']`. */
const conditionsIn = (address: string) =>
  [...new URL(address).searchParams].map(([column, condition]) => {
    const dot = condition.indexOf('.')
    return [column, condition.slice(0, dot), condition.slice(dot + 1)]
  })
