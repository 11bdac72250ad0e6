/** Types for what a feature can add to the trainee's app. `places.ts` lists all of it. */
import type { Section } from '../ui/sections.ts'
import type { TabName } from './go.ts'
import type { Today } from './state.ts'

/** A card on the home screen or on a tab: see `ui/sections.ts`. */
export type AppSection = Section<Today>

export interface Tab {
  name: TabName
  icon: string
  label: string
  sections: readonly AppSection[]
  /** Called each time the tab opens. What only needs loading once belongs in a section's `load`. */
  opened?(today: Today): unknown
}

/** A button that leads to a screen or opens something: a tile or a shortcut. */
export interface NavButton {
  icon: string
  label: string
  go(): unknown
  /** For tiles: highlights this one as the trainee's next step. */
  isNext?(): boolean
  /** False hides the button. By default it is shown. */
  shown?(): boolean
}

/** Loads data at the start and on each new day. It records its own failure and ends with `changed()`. */
export type Load = (today: Today) => unknown
