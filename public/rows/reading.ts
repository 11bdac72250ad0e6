/**
 * Loads the data that a screen shows. A feature gives the query; this file handles loading, failure, retry, and
 * reloading when the connection is back:
 *
 *   const notes = reading((card: Card) => sb.from('client_notes').select().eq('client_email', card.email))
 *   // the section: load: notes.load
 *   //              summary: notes.gist(card, ([newest]) => newest?.body)
 *   //              body: () => notes.view(card, 'ההערות לא נטענו', list)
 *
 * Data that is useful without some of its queries collects their answers with `parts()`. The screen then shows what
 * came, names what is missing, and retries as after a failure.
 *
 * Each opening of a screen has its own record, so a late answer can't reach another screen. Loaded data stays visible
 * during a reload. If the reload fails, the page or dialog says how old its data is, and loads it again as soon as the
 * server answers.
 */
import type { Answer, Failure } from '../../backend/client/client.ts'
import { backOnline, whenOnline } from '../device/connection.ts'
import { changed, update } from '../ui/draw.ts'
import { loadFailed, partFailed, skeleton } from '../ui/loading.ts'
import { registerOldData } from '../ui/old-data.ts'
import { recordOf } from '../ui/sections.ts'
import { isTemporary } from './answers.ts'

interface Read<Data> {
  /** Undefined until the first successful load. */
  data?: Data
  /** When `data` was loaded, in ms since 1970. */
  readAt: number
  /** When it was last loaded without missing parts. 0 if it never was. */
  wholeAt: number
  /** There is data, but the last reload failed. */
  isOld: boolean
  /** Why the last request failed, or came without some parts. */
  failure: Failure | null
  /** The names of the parts that `data` lacks. */
  missing: readonly string[]
  /** The number of the newest request. Answers to older ones are dropped. */
  requestNumber: number
  /** The newest request, until it is answered. */
  pending: Promise<Data | undefined> | null
  /** Counts local changes. An answer to a request sent before the last one is stale. */
  changes: number
  /** The connection is back: reload as soon as a view reads this. */
  isDue: boolean
  /** Called after the next successful load. */
  waiting: (() => void)[]
}

/** When the newest data on the screen was requested, in ms since 1970. */
export let lastRead = 0
/** Data that was loaded before this time is loaded again as soon as a view reads it. */
let outdated = 0

/** Call when something was stored without the screen's knowledge. Reloads what is shown. */
export function reloadShown(): void {
  outdated = Date.now()
  changed()
}

/** Data that may lack some parts: their names, and why the first of them failed. */
export interface Incomplete<Data> {
  data: Data
  error: null
  missing: { names: string[]; failure: Failure } | null
}

/** Collects answers of which some may fail. `part` returns an answer's data, or the last known data (`before`). */
export function parts() {
  let missing: Incomplete<unknown>['missing'] = null
  return {
    part<Data>(name: string, { data, error }: Answer<Data>, before: Data | null = null): Data | null {
      if (error) missing = { names: [...(missing?.names ?? []), name], failure: missing?.failure ?? error }
      return data ?? before
    },
    gathered: <Data>(data: Data): Incomplete<Data> => ({ data, error: null, missing }),
  }
}

/** What `reading` returns. */
export type Reading<Of extends object, Data> = ReturnType<typeof reading<Of, Data>>

export function reading<Of extends object, Data>(
  ask: (of: Of) => PromiseLike<Answer<Data> | Incomplete<Data>>,
) {
  const readOf = recordOf(
    (_of: Of): Read<Data> => ({
      readAt: 0,
      wholeAt: 0,
      isOld: false,
      failure: null,
      missing: [],
      requestNumber: 0,
      pending: null,
      changes: 0,
      isDue: false,
      waiting: [],
    }),
  )

  /** Returns the record for a view, and starts a reload if one is due. */
  function recordFor(of: Of): Read<Data> {
    const read = readOf(of)
    if (read.isDue || (read.data !== undefined && read.readAt < outdated && !read.pending)) {
      read.isDue = false
      queueMicrotask(() => load(of))
    }
    if (read.isOld) registerOldData(read, { readAt: read.readAt, reload: () => load(of) })
    return read
  }

  /** Loads or reloads. Resolves with the answer to the newest request: the data, or undefined after a failure. */
  function load(of: Of): Promise<Data | undefined> {
    const read = readOf(of)
    const pending = answered(of, read, ++read.requestNumber)
    read.pending = pending
    return pending
  }

  async function answered(of: Of, read: Read<Data>, requestNumber: number): Promise<Data | undefined> {
    const { changes } = read
    const requestedAt = Date.now()
    const answer = await ask(of)
    const { data, error } = answer
    if (requestNumber !== read.requestNumber) return read.pending ?? (read.isOld ? undefined : read.data)
    read.pending = null
    if (changes !== read.changes) return load(of)
    const missing = 'missing' in answer ? answer.missing : null
    read.failure = missing?.failure ?? error
    if (!error) Object.assign(read, { data, missing: missing?.names ?? [], readAt: Date.now() })
    if (!read.failure) read.wholeAt = read.readAt
    if (!error) lastRead = Math.max(lastRead, requestedAt)
    if (!error) for (const goOn of read.waiting.splice(0)) goOn()
    read.isOld = !!error && read.data !== undefined
    if (read.failure && isTemporary(read.failure)) whenOnline(() => update(read, { isDue: true }))
    changed()
    return data ?? undefined
  }

  return {
    load,

    /** Starts the first load, for a view that isn't loaded beforehand. Safe to call on every render. */
    begin(of: Of): void {
      const { data, pending, failure } = readOf(of)
      if (data === undefined && !pending && !failure) void load(of)
    },

    /** The data, or undefined until the first successful load. */
    of: (of: Of): Data | undefined => recordFor(of).data,

    /** Why there is no data. Null when there is some, or when the first request isn't answered yet. */
    failure: (of: Of): Failure | null => {
      const { data, failure } = recordFor(of)
      return data === undefined ? failure : null
    },

    /** The names of the parts that the data lacks. */
    missing: (of: Of): readonly string[] => recordFor(of).missing,

    /** Why the newest request failed or came incomplete, even while older data is shown. */
    lastFailure: (of: Of): Failure | null => recordFor(of).failure,

    /** For an action that needs the data: returns what is known, or loads it first. */
    async answer(of: Of): Promise<Answer<Data>> {
      const read = readOf(of)
      while (read.data === undefined) {
        await (read.pending ?? load(of))
        if (read.data === undefined && !read.pending && read.failure)
          return { data: null, error: read.failure }
      }
      return { data: read.data, error: null }
    },

    /** For background work: waits for a connection as long as it takes. Undefined after a refusal. */
    async whenKnown(of: Of): Promise<Data | undefined> {
      for (;;) {
        const read = readOf(of)
        await (read.pending ?? (read.data === undefined && load(of)))
        const { pending, data, failure } = read
        if (pending) continue
        if (data !== undefined) return data
        if (failure && !isTemporary(failure)) return undefined
        // Another caller may load it sooner.
        if (failure) await Promise.race([backOnline(), new Promise<void>((goOn) => read.waiting.push(goOn))])
      }
    },

    /** Call after a save: changes the shown data at once. Answers to earlier requests can't overwrite it. */
    change(of: Of, next: (data: Data) => Data): void {
      const read = readOf(of)
      read.changes += 1
      if (read.data !== undefined) read.data = next(read.data)
      else if (read.failure) read.isDue = true
      changed()
    },

    /** Takes data that came with the answer to another request. It counts as just loaded. */
    know(of: Of, data: Data): void {
      const read = readOf(of)
      const now = Date.now()
      const news = { data, failure: null, missing: [], readAt: now, wholeAt: now, isOld: false, isDue: false }
      Object.assign(read, news, { changes: read.changes + 1 })
      changed()
    },

    /**
     * For the summary of a closed section: what `show` returns, or a note that loading failed. Only the open section
     * names missing parts, so here the page says how old they are.
     */
    gist(of: Of, show: (data: Data) => unknown): unknown {
      const read = recordFor(of)
      const { data, failure, missing, wholeAt } = read
      if (missing.length && wholeAt) registerOldData(read, { readAt: wholeAt, reload: () => load(of) })
      if (data !== undefined) return show(data)
      return failure ? 'לא נטען' : undefined
    },

    /**
     * Renders one of three states: loading, failed (with a retry), or what `show` returns. `lines` is the height of the
     * skeleton shown while loading.
     */
    view(of: Of, failed: string, show: (data: Data) => unknown, lines = 2): unknown {
      const { data, failure, missing } = recordFor(of)
      if (data !== undefined)
        return missing.length ? [partFailed(() => load(of), missing), show(data)] : show(data)
      return failure ? loadFailed(() => load(of), failed) : skeleton(lines)
    },
  }
}

/** Converts an answer's data with `convert`, and keeps its list of missing parts. */
export const mapAnswer = <From, To>(answer: Answer<From>, convert: (data: From) => To): Answer<To> =>
  answer.error ? answer : { ...answer, data: convert(answer.data) }

type Data<Question> = Question extends PromiseLike<Answer<infer Data>> ? Data : never

/** Combines several queries: returns the data of all, or the first failure. */
export async function together<Questions extends Record<string, PromiseLike<Answer<unknown>>>>(
  questions: Questions,
): Promise<Answer<{ [Name in keyof Questions]: Data<Questions[Name]> }>> {
  const names = Object.keys(questions)
  const answers = await Promise.all(Object.values(questions))
  const failed = answers.find(({ error }) => error)
  if (failed?.error) return { data: null, error: failed.error }
  const data = Object.fromEntries(names.map((name, index) => [name, answers[index]!.data]))
  return { data: data as { [Name in keyof Questions]: Data<Questions[Name]> }, error: null }
}
