/**
 * What the main area shows: a screen from the navigation, or a trainee's card. Each opening has a record of its own.
 */
import { ask } from '../ui/ask.ts'
import { onBack } from '../ui/back.ts'
import { redraw } from '../ui/draw.ts'
import { flushEditors, hasUnsaved, waitsForItsButton } from '../ui/unsaved.ts'

export interface Screen {
  /** The id of the highlighted navigation item, or the trainee's address. */
  id: string
  view(opening: object): unknown
}

export const shown = { screen: null as Screen | null, opening: {} }

let release: (() => unknown) | null = null
let asked = 0

/**
 * Opens a screen at its top. The phone's Back button leads to the first screen. Returns false if the owner stays
 * because of unsaved changes, or has pressed something else in the meantime. With `anyway`, there is nothing left to
 * save.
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

/** Asks about edits that only their own button saves, and saves the rest. */
async function mayLeave(): Promise<boolean> {
  const leave = { yes: 'צא בלי לשמור', no: 'הישאר', danger: true }
  if (waitsForItsButton() && !(await ask('יש עריכה שטרם נשמרה. לצאת ממנה?', leave))) return false
  return (await flushEditors()) || ask('השינויים האחרונים לא נשמרו\nהם יאבדו אם תצא עכשיו.', leave)
}
