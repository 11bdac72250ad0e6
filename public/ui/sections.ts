/** A screen is a column of sections: a trainee's card, the lobby, the trainee's home. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { painted } from './draw.ts'
import { orFailed } from './loading.ts'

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

/** What has begun to load, and for which of it that can be said again. */
const begunOf = recordOf((_of: object) => new Map<object, (() => unknown) | undefined>())

export interface Shown<Of extends object> {
  section: Section<Of>
  view: View
}

/** Those that have a place on this screen now, in their order. What is shown for the first time begins to load. */
export const shownSections = <Of extends object>(sections: readonly Section<Of>[], of: Of): Shown<Of>[] =>
  sections.flatMap((section) => {
    const view = orFailed(() => section.view(of))
    if (view === null) return []
    const begun = begunOf(of)
    if (section.load && !begun.has(section)) {
      const load = () => section.load?.(of)
      begun.set(section, section.follows && load)
      void painted().then(load)
    }
    return [{ section, view }]
  })

/** For who comes back to an open screen. */
export function readAnew(of: object): void {
  for (const load of begunOf(of).values()) load?.()
}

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
