/**
 * What a screen reads. A feature says the question; loading, failure, retry, and asking again when the line is back
 * are told here, once:
 *
 *   const notes = reading((card: Card) => sb.from('client_notes').select().eq('client_email', card.email))
 *   // the section: load: notes.load
 *   //              summary: notes.gist(card, ([newest]) => newest?.body)
 *   //              body: () => notes.view(card, 'ההערות לא נטענו', list)
 *
 * What can do without some of its questions takes their answers as `parts()`: it is shown without them, says which are
 * missing, and asks again as after a failure.
 *
 * Each opening of a screen has a record of its own, so a late answer reaches nobody else. What was read stays in sight
 * while it is read again. When that fails, the page or window says how old its data is, and it is read once more as soon
 * as the server answers.
 */
import type { TemplateResult } from 'lit-html'
import type { Answer, Failure } from '../../backend/client/client.ts'
import { lineIsBack, whenLineIsBack } from '../device/line.ts'
import { changed } from '../ui/draw.ts'
import { loadFailed, partFailed, skeleton } from '../ui/loading.ts'
import { showsOld } from '../ui/old-data.ts'
import { recordOf } from '../ui/sections.ts'
import { isPassing } from './once.ts'

interface Read<Data> {
  /** Undefined: never read. */
  data?: Data
  /** When that was, in milliseconds. */
  readAt: number
  /** There is data, and it could not be read again. */
  isOld: boolean
  /** Why the last question failed. */
  failure: Failure | null
  /** What is missing in the data, by name. */
  unread: readonly string[]
  /** The number of the newest question: an older one that comes later is dropped. */
  question: number
  /** The newest question while it is on its way. */
  asked: Promise<unknown> | null
  /** Grows with each change made here: an answer may be older than that. */
  changes: number
  /** The line is back: read again as soon as somebody looks. */
  isDue: boolean
}

/** What came without some of its parts: their names, and why the first one did not come. */
export interface Incomplete<Data> {
  data: Data
  error: null
  lacks: { names: string[]; failure: Failure } | null
}

/** Gathers what does not come: `part` gives an answer's data, else what was known `before`, or null. */
export function parts() {
  let lacks: Incomplete<unknown>['lacks'] = null
  return {
    part<Data>(name: string, { data, error }: Answer<Data>, before: Data | null = null): Data | null {
      if (error) lacks = { names: [...(lacks?.names ?? []), name], failure: lacks?.failure ?? error }
      return data ?? before
    },
    gathered: <Data>(data: Data): Incomplete<Data> => ({ data, error: null, lacks }),
  }
}

export function reading<Of extends object, Data>(
  ask: (of: Of) => PromiseLike<Answer<Data> | Incomplete<Data>>,
) {
  const readOf = recordOf(
    (_of: Of): Read<Data> => ({
      readAt: 0,
      isOld: false,
      failure: null,
      unread: [],
      question: 0,
      asked: null,
      changes: 0,
      isDue: false,
    }),
  )

  /** Whoever looks gets what is there; what is due is asked for meanwhile. */
  function looked(of: Of): Read<Data> {
    const read = readOf(of)
    if (read.isDue) {
      read.isDue = false
      queueMicrotask(() => load(of))
    }
    if (read.isOld) showsOld(read, { readAt: read.readAt, reload: () => load(of) })
    return read
  }

  /** Reads it, or reads it anew. Gives what was found; nothing after a failure, or when a newer question answers. */
  function load(of: Of): Promise<Data | undefined> {
    const read = readOf(of)
    const asked = answered(of, read, ++read.question)
    read.asked = asked
    return asked
  }

  async function answered(of: Of, read: Read<Data>, question: number): Promise<Data | undefined> {
    const { changes } = read
    const answer = await ask(of)
    const { data, error } = answer
    if (question !== read.question) return undefined
    read.asked = null
    if (changes !== read.changes) return load(of)
    const lacks = 'lacks' in answer ? answer.lacks : null
    read.failure = lacks?.failure ?? error
    if (!error) Object.assign(read, { data, unread: lacks?.names ?? [], readAt: Date.now() })
    read.isOld = !!error && read.data !== undefined
    if (read.failure && isPassing(read.failure)) whenLineIsBack(() => askLater(read))
    changed()
    return data ?? undefined
  }

  return {
    load,

    /** For a view that nobody loads beforehand: asked once, however often it is drawn. */
    begin(of: Of): void {
      const { data, asked, failure } = readOf(of)
      if (data === undefined && !asked && !failure) void load(of)
    },

    /** What is known; undefined until something was read. */
    of: (of: Of): Data | undefined => looked(of).data,

    /** Why there is nothing to show, or null: then it is known, or on its way. */
    failure: (of: Of): Failure | null => {
      const { data, failure } = looked(of)
      return data === undefined ? failure : null
    },

    /** What is in sight without it, by name. */
    unread: (of: Of): readonly string[] => looked(of).unread,

    /** Why the newest question failed, or lacks something, also while there is something in sight. */
    trouble: (of: Of): Failure | null => looked(of).failure,

    /** For who goes on from it: what is known, or else what comes of asking. */
    async answer(of: Of): Promise<Answer<Data>> {
      const read = readOf(of)
      while (read.data === undefined) {
        await (read.asked ?? load(of))
        if (read.data === undefined && !read.asked && read.failure) return { data: null, error: read.failure }
      }
      return { data: read.data, error: null }
    },

    /** For what goes on unseen: it waits for the line as long as that takes. Undefined after a refusal. */
    async whenKnown(of: Of): Promise<Data | undefined> {
      for (;;) {
        const read = readOf(of)
        await (read.asked ?? (read.data === undefined && load(of)))
        const { asked, data, failure } = read
        if (asked) continue
        if (data !== undefined) return data
        if (failure && !isPassing(failure)) return undefined
        if (failure) await lineIsBack()
      }
    },

    /** After a save: what is shown follows at once, and no answer that is older replaces it. */
    change(of: Of, next: (data: Data) => Data): void {
      const read = readOf(of)
      read.changes += 1
      if (read.data !== undefined) read.data = next(read.data)
      else if (read.failure) read.isDue = true
      changed()
    },

    /** It came by another way, with another answer: it is as new as one that is asked for now. */
    know(of: Of, data: Data): void {
      const read = readOf(of)
      const news = { data, failure: null, unread: [], readAt: Date.now(), isOld: false, isDue: false }
      Object.assign(read, news, { changes: read.changes + 1 })
      changed()
    },

    /** In the line of what is closed: what `show` makes of it, or that it was not loaded. */
    gist(of: Of, show: (data: Data) => unknown): unknown {
      const { data, failure } = looked(of)
      if (data !== undefined) return show(data)
      return failure ? 'לא נטען' : undefined
    },

    /** Its three faces: on its way, not loaded (with a retry), or what `show` makes of it. */
    view(of: Of, failed: string, show: (data: Data) => unknown, lines = 2): TemplateResult | unknown {
      const { data, failure, unread } = looked(of)
      if (data !== undefined)
        return unread.length ? [partFailed(() => load(of), unread), show(data)] : show(data)
      return failure ? loadFailed(() => load(of), failed) : skeleton(lines)
    },
  }
}

function askLater(read: Read<unknown>): void {
  read.isDue = true
  changed()
}

/** An answer as the screen wants it; what it lacks, it lacks as before. */
export const made = <From, To>(answer: Answer<From>, make: (data: From) => To): Answer<To> =>
  answer.error ? answer : { ...answer, data: make(answer.data) }

type Data<Question> = Question extends PromiseLike<Answer<infer Data>> ? Data : never

/** Several questions as one: all of them are answered, or the first failure is. */
export async function together<Questions extends Record<string, PromiseLike<Answer<unknown>>>>(
  questions: Questions,
): Promise<Answer<{ [Name in keyof Questions]: Data<Questions[Name]> }>> {
  const names = Object.keys(questions)
  const answers = await Promise.all(Object.values(questions))
  const failed = answers.find(({ error }) => error)
  if (failed?.error) return { data: null, error: failed.error }
  const data = Object.fromEntries(names.map((name, place) => [name, answers[place]!.data]))
  return { data: data as { [Name in keyof Questions]: Data<Questions[Name]> }, error: null }
}
