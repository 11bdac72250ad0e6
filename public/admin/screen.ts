/** What stands in the main area: one of the ways, or somebody's card. Each opening has a record of its own. */
import { ask } from '../ui/ask.ts'
import { onBack } from '../ui/back.ts'
import { redraw } from '../ui/draw.ts'
import { flushEditors, hasUnsaved, waitsForItsButton } from '../ui/unsaved.ts'

export interface Screen {
  /** Of the way that is marked, or whose card it is. */
  id: string
  view(opening: object): unknown
}

export const shown = { screen: null as Screen | null, opening: {} }

let release: (() => unknown) | null = null
let asked = 0

/**
 * A new screen begins at its top. The phone's Back leads to what waits. False when he stays with what is not saved, or
 * pressed for something else meanwhile. `anyway`: there is nothing left to save.
 */
export async function show(screen: Screen | null, anyway = false): Promise<boolean> {
  const question = ++asked
  if (!anyway && hasUnsaved() && !(await mayLeave())) return false
  if (question !== asked) return false
  Object.assign(shown, { screen, opening: {} })
  if (screen) release ??= onBack(() => show(null))
  else {
    void release?.()
    release = null
  }
  redraw()
  scrollTo({ top: 0, behavior: 'instant' })
  document.querySelector<HTMLElement>('main')?.focus({ preventScroll: true })
  return true
}

/** Asks about what only a button saves, and saves the rest. */
async function mayLeave(): Promise<boolean> {
  const leave = { yes: 'צא בלי לשמור', no: 'הישאר', danger: true }
  if (waitsForItsButton() && !(await ask('יש עריכה שטרם נשמרה. לצאת ממנה?', leave))) return false
  return (await flushEditors()) || ask('השינויים האחרונים לא נשמרו\nהם יאבדו אם תצא עכשיו.', leave)
}
