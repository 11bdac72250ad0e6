/**
 * What the main area shows: a screen from the navigation, or a trainee's card. Each opening has a record of its own.
 */
import { ask } from '../ui/ask.ts'
import { onBack } from '../ui/back.ts'
import { redraw } from '../ui/draw.ts'
import { flushEditors, hasUnsaved, waitsForItsButton } from '../ui/unsaved.ts'

interface Screen {
  /** The id of the highlighted navigation item, or the trainee's address. */
  id: string
  view(opening: object): unknown
}

/** What is on the screen now. `screen` is null for the first screen, which lists what waits for the owner. */
export const shown = { screen: null as Screen | null, opening: {} }

let releaseBack: (() => unknown) | null = null
let newestRequest = 0

/**
 * Opens a screen at its top. The phone's Back button leads to the first screen. Returns false if the owner stays
 * because of unsaved changes, or has pressed something else in the meantime. `anyway` skips the question about unsaved
 * changes.
 */
export async function show(screen: Screen | null, anyway = false): Promise<boolean> {
  const request = ++newestRequest
  if (!anyway && hasUnsaved() && !(await mayLeave())) return false
  if (request !== newestRequest) return false
  Object.assign(shown, { screen, opening: {} })
  if (screen) releaseBack ??= onBack(() => show(null))
  else {
    void releaseBack?.()
    releaseBack = null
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
