/**
 * Keeps unsaved changes to a plan on this device, because phones reload pages without asking. The editor offers the
 * draft when the plan is opened again. If another version of the plan was stored since, the draft is outdated and is
 * deleted.
 */
import type { Day } from '../../../domain/training/plan.ts'
import { parsed, remember, remembered } from '../../device/memory.ts'

export interface Draft {
  days: Day[]
  /** `updated_at` of the stored plan that the draft is based on. Null if there was none. */
  follows: string | null
  /** Time of the last change, in ms since 1970. */
  at: number
}

/** Time without a change before the draft is written, in ms. */
const PAUSE = 500

let write: (() => void) | null = null
let timer: ReturnType<typeof setTimeout> | undefined

/**
 * Stores the result of `current` after a short pause. If it returns null, the stored draft is deleted. If `name` returns
 * null, nothing is stored or deleted.
 */
export function saveDraftSoon(name: () => string | null, current: () => Draft | null): void {
  write = () => {
    const draft = current()
    const key = name()
    if (key) remember(key, draft && JSON.stringify(draft))
  }
  clearTimeout(timer)
  timer = setTimeout(saveDraftNow, PAUSE)
}

/** Stores a pending draft now. Call it when the page goes to the background, where a phone may end it. */
export function saveDraftNow(): void {
  clearTimeout(timer)
  write?.()
  write = null
}

/** Returns the draft if it is based on the current stored plan, given by its `updated_at`. Otherwise deletes it. */
export function keptDraft(name: string | null, stored: string | null): Draft | null {
  if (!name) return null
  const draft = parsed<Draft>(remembered(name))
  if (draft?.follows === stored && draft.days.length) return draft
  remember(name, null)
  return null
}
