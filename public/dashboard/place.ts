/** The kinds of places that a feature can take in the trainee's app. `places.ts` lists who stands where. */
import type { Section } from '../ui/sections.ts'
import type { TabName } from './go.ts'
import type { Today } from './state.ts'

/** A card on the home screen or on a tab: see `ui/sections.ts`. */
export type Place = Section<Today>

export interface Tab {
  name: TabName
  icon: string
  label: string
  /** The word of its chip on the home screen, where three of them stand. */
  chip?: string
  sections: readonly Place[]
  /** Each time it is opened. What is loaded once stands in a section's `load`. */
  opened?(today: Today): unknown
}

/** A tile, a shortcut, a line in the bar at the foot: it leads somewhere, or opens something. */
export interface Way {
  icon: string
  label: string
  go(): unknown
  /** Of the tiles: the one that is lit, as his next step. */
  isNext?(): boolean
  /** Of the bar at the foot: he is there now. */
  isHere?(): boolean
  /** Not for everybody, or not yet. */
  shown?(): boolean
}

/** Part of the start-up, and of each new day. It tells its own failure in its record and ends with `changed()`. */
export type Load = (today: Today) => unknown

/** The app is looked at again. On another day the loads have begun anew already. */
export type Return = (today: Today, isNewDay: boolean) => unknown
