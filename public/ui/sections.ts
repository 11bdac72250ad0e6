/** A screen is a column of sections: a trainee's card, the lobby, the trainee's home. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { changed, painted } from './draw.ts'
import { wasLeftOpen } from './fold.ts'
import { orFailed, skeleton } from './loading.ts'

export type View = TemplateResult | typeof nothing

/** A feature's part of a screen. `Of` is one opening of the screen, for example of one trainee's card. */
export interface Section<Of extends object> {
  id: string
  /** The label of the quick navigation button that jumps to this section. */
  jump?: string
  /** The number on that button: of new messages, for example. */
  news?(of: Of): number
  /** Called when that button has opened the section, for example to focus a field. */
  entered?(): void
  /**
   * Renders the section from the data known now, usually as a `fold`. Returns `nothing` while there is nothing to show,
   * or null if the section doesn't belong on this screen; then it loads nothing either.
   */
  view(of: Of): View | null
  /**
   * Called once, when the section is first shown. It must handle its own failure, because nothing awaits it. Returns
   * nothing if the data is already known: a section that waits for it then shows at once.
   */
  load?(of: Of): unknown
  /** Other people may change its data while the screen is open, so it reloads when the user returns to the screen. */
  follows?: true
  /** Its height depends on its data, so `settled` hides it and everything below it until it has loaded. */
  waitsForData?: true
}

/**
 * Keeps one record for each opening of a screen, created on first use. A late answer then changes only the record of
 * the screen that requested it, even if the user has moved on.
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
  /** It is hidden until its data has loaded. */
  isWaiting: boolean
}

/** The sections that have started to load. */
const begunOf = recordOf((_of: object) => new Map<object, Begun>())

export interface Shown<Of extends object> {
  section: Section<Of>
  view: View
}

/** Returns the sections that belong on this screen now, in order. Starts loading those shown for the first time. */
export const shownSections = <Of extends object>(sections: readonly Section<Of>[], of: Of): Shown<Of>[] =>
  sections.flatMap((section) => {
    const view = orFailed(() => section.view(of))
    if (view === null) return []
    if (section.load && !begunOf(of).has(section)) void begin(section, of)
    return [{ section, view }]
  })

/** How long a screen hides sections that could still move, in ms. */
const TIMEOUT = 2000

async function begin<Of extends object>(section: Section<Of>, of: Of): Promise<void> {
  const begun: Begun = {
    load: async () => section.load?.(of),
    follows: !!section.follows,
    isWaiting: !!section.waitsForData || wasLeftOpen(section.id),
  }
  begunOf(of).set(section, begun)
  if (!begun.isWaiting) return void painted().then(begun.load)
  const loading = section.load?.(of)
  begun.isWaiting = !!loading
  if (!loading) return
  try {
    await Promise.race([loading, new Promise((late) => setTimeout(late, TIMEOUT))])
  } finally {
    begun.isWaiting = false
    changed()
  }
}

/** Reloads what others may have changed. Call it when the user returns to an open screen. */
export function refreshSections(of: object): void {
  for (const { load, follows } of begunOf(of).values()) if (follows) void load()
}

/** True when none of these sections can still change its height and push away what is below. */
export const areSettled = <Of extends object>(shown: readonly Shown<Of>[], of: Of): boolean =>
  !shown.some(({ section }) => begunOf(of).get(section)?.isWaiting)

const seenOf = recordOf((_of: object) => new Set<object>())

/**
 * Returns the sections above the first one that could still change its height, so that nothing moves away under a
 * finger. A section that was shown once stays, even if one above it starts to load later.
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

/** Renders a placeholder below the visible sections while others are still hidden. */
export const heldBack = <Of extends object>(shown: readonly Shown<Of>[], of: Of): View =>
  areSettled(shown, of) ? nothing : html`<div class="held-back">${skeleton(6)}</div>`

/** Renders sections, keyed so that one that appears or disappears doesn't rebuild the others. */
export const viewsOf = <Of extends object>(shown: readonly Shown<Of>[]): unknown =>
  repeat(
    shown,
    ({ section }) => section,
    ({ view }) => view,
  )

/** Renders each group on its own surface. `directive` is applied to each surface's element. */
export const surfaces = <Of extends object>(
  groups: readonly (readonly Shown<Of>[])[],
  directive: unknown = nothing,
): unknown =>
  groups.map((group) =>
    group.some(({ view }) => view !== nothing)
      ? html`<div class="surface" ${directive}>${viewsOf(group)}</div>`
      : nothing,
  )
