/** A screen is a column of sections: a trainee's card, the lobby, the trainee's home. */
import { html, type nothing, type TemplateResult } from 'lit-html'
import { changed } from './draw.ts'
import { loadFailed } from './loading.ts'

export type View = TemplateResult | typeof nothing

/** What a feature gives to stand on a screen. `Of` is one opening of it: of this trainee's card, of the lobby. */
export interface Section<Of extends object> {
  id: string
  /** The words of its button in the quick navigation, which jumps to it. */
  jump?: string
  /** Drawn from what is known now. Null: it has no place here, and nothing is loaded for it. */
  view(of: Of): View | null
  /** Started once, when the section is first shown, and not awaited: it tells its own failure in its record. */
  load?(of: Of): unknown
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

const begunOf = recordOf((_of: object) => new Set<object>())

export interface Shown<Of extends object> {
  section: Section<Of>
  view: View
}

/** Those that have a place on this screen now, in their order. What is shown for the first time begins to load. */
export const shownSections = <Of extends object>(sections: readonly Section<Of>[], of: Of): Shown<Of>[] =>
  sections.flatMap((section) => {
    const view = viewOf(section, of)
    if (view === null) return []
    const begun = begunOf(of)
    if (section.load && !begun.has(section)) {
      begun.add(section)
      queueMicrotask(() => section.load?.(of))
    }
    return [{ section, view }]
  })

function viewOf<Of extends object>(section: Section<Of>, of: Of): View | null {
  try {
    return section.view(of)
  } catch (error) {
    // A section that can't make sense of what is stored leaves the rest of the screen usable.
    console.error(error)
    return html`<section id=${section.id} class="card">${loadFailed(changed, 'החלק הזה לא נטען')}</section>`
  }
}
