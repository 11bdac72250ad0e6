/** A screen is a column of sections: a trainee's card, the lobby, the trainee's home. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { changed, painted } from './draw.ts'
import { wasLeftOpen } from './fold.ts'
import { orFailed, skeleton } from './loading.ts'

export type View = TemplateResult | typeof nothing

/** What a feature gives to stand on a screen. `Of` is one opening of it: of this trainee's card, of the lobby. */
export interface Section<Of extends object> {
  id: string
  /** The words of its button in the quick navigation, which jumps to it. */
  jump?: string
  /**
   * Drawn from what is known now: most are a `fold`. `nothing`: it has nothing to say yet. Null: it has no place
   * here, and nothing is loaded for it.
   */
  view(of: Of): View | null
  /** Started once, when the section was first shown, and not awaited: it tells its own failure in its record. */
  load?(of: Of): unknown
  /** Others write it while the screen stands open: who comes back to it finds what is new. */
  follows?: true
  /** What it loads may open it, or make it come or go: `settled` holds it back until then, with all that stands below it. */
  grows?: true
}

/**
 * One record for each opening of a screen, made when it is first asked for. A late answer lands in the record
 * it was asked for, which nobody looks at any more.
 */
export function recordOf<Of extends object, Value>(make: (of: Of) => Value): (of: Of) => Value {
  const records = new WeakMap<Of, { value: Value }>()
  return (of) => {
    const known = records.get(of) ?? { value: make(of) }
    records.set(of, known)
    return known.value
  }
}

interface Begun {
  load(): Promise<unknown>
  follows: boolean
  /** Its height still depends on what it loads. */
  grows: boolean
}

/** What has begun to load, by section. */
const begunOf = recordOf((_of: object) => new Map<object, Begun>())

export interface Shown<Of extends object> {
  section: Section<Of>
  view: View
}

/** Those that have a place on this screen now, in their order. What is shown for the first time begins to load. */
export const shownSections = <Of extends object>(sections: readonly Section<Of>[], of: Of): Shown<Of>[] =>
  sections.flatMap((section) => {
    const view = orFailed(() => section.view(of))
    if (view === null) return []
    if (section.load && !begunOf(of).has(section)) void begin(section, of)
    return [{ section, view }]
  })

/** How long, in ms, a screen holds back what could still move. */
const PATIENCE = 2000

async function begin<Of extends object>(section: Section<Of>, of: Of): Promise<void> {
  const begun: Begun = {
    load: async () => section.load?.(of),
    follows: !!section.follows,
    grows: !!section.grows || wasLeftOpen(section.id),
  }
  begunOf(of).set(section, begun)
  if (!begun.grows) return void painted().then(begun.load)
  try {
    await Promise.race([begun.load(), new Promise((late) => setTimeout(late, PATIENCE))])
  } finally {
    begun.grows = false
    changed()
  }
}

/** For who comes back to an open screen. */
export function readAnew(of: object): void {
  for (const { load, follows } of begunOf(of).values()) if (follows) void load()
}

/** Can what stands below these sections be shown, without being pushed away by what they load? */
export const areSettled = <Of extends object>(shown: readonly Shown<Of>[], of: Of): boolean =>
  !shown.some(({ section }) => begunOf(of).get(section)?.grows)

const seenOf = recordOf((_of: object) => new Set<object>())

/**
 * The sections down to the first one that could still move what stands below it, so that nothing slides away under a
 * finger. What has been seen stays, whatever comes above it later.
 */
export function settled<Of extends object>(groups: readonly (readonly Shown<Of>[])[], of: Of): Shown<Of>[][] {
  const seen = seenOf(of)
  let isSteady = true
  return groups.map((group) =>
    group.filter((shown) => {
      isSteady &&= areSettled([shown], of)
      if (isSteady) seen.add(shown.section)
      return seen.has(shown.section)
    }),
  )
}

/** Stands below what is shown already, while more is held back. */
export const heldBack = <Of extends object>(shown: readonly Shown<Of>[], of: Of): View =>
  areSettled(shown, of) ? nothing : html`<div class="held-back">${skeleton(6)}</div>`

/** Draws them. One that comes or goes leaves the others as they are. */
export const viewsOf = <Of extends object>(shown: readonly Shown<Of>[]): unknown =>
  repeat(
    shown,
    ({ section }) => section,
    ({ view }) => view,
  )

/** Draws them in groups, each on a surface of its own. */
export const surfaces = <Of extends object>(groups: readonly (readonly Shown<Of>[])[]): unknown =>
  groups.map((group) =>
    group.some(({ view }) => view !== nothing) ? html`<div class="surface">${viewsOf(group)}</div>` : nothing,
  )

/** As many surfaces in one column, and on a desk in two. */
export const inColumns = <Of extends object>(groups: readonly (readonly Shown<Of>[])[]): TemplateResult =>
  html`<div class="sections">${surfaces(groups)}</div>`
