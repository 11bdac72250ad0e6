/** What stands in the main area: one of the ways, or somebody's card. Each opening has a record of its own. */
import { onBack } from '../ui/back.ts'
import { redraw } from '../ui/draw.ts'

export interface Screen {
  /** Of the way that is marked, or whose card it is. */
  id: string
  view(opening: object): unknown
}

export const shown = { screen: null as Screen | null, opening: {} }

let release: (() => unknown) | null = null

/** A new screen begins at its top. The phone's Back leads to what waits. */
export function show(screen: Screen | null): void {
  Object.assign(shown, { screen, opening: {} })
  if (screen) release ??= onBack(() => show(null))
  else {
    void release?.()
    release = null
  }
  redraw()
  scrollTo({ top: 0, behavior: 'instant' })
  document.querySelector<HTMLElement>('main')?.focus({ preventScroll: true })
}
