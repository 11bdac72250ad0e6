/**
 * A plan that is not saved yet, as this device keeps it: a phone reloads a page without asking. The editor offers it when
 * the plan is opened again. One that was stored since is newer, and ends it.
 */
import type { Day } from '../../../domain/training/plan.ts'
import { remember, remembered } from '../../device/memory.ts'

export interface Draft {
  days: Day[]
  /** When the stored plan was written that the draft began with. Null: there was none. */
  follows: string | null
  /** When it was last changed, in ms. */
  at: number
}

/** Waits for the end of typing, in ms. */
const PAUSE = 500

let write: (() => void) | null = null
let timer: ReturnType<typeof setTimeout> | undefined

/** Keeps what `current` returns half a second later; null removes the draft. Without a name nothing is kept or removed. */
export function keepSoon(name: () => string | null, current: () => Draft | null): void {
  write = () => {
    const draft = current()
    const key = name()
    if (key) remember(key, draft && JSON.stringify(draft))
  }
  clearTimeout(timer)
  timer = setTimeout(keepNow, PAUSE)
}

/** For a page that goes to the background: the phone may end it there. */
export function keepNow(): void {
  clearTimeout(timer)
  write?.()
  write = null
}

/** The draft, if the stored plan is still the one that it began with. */
export function keptDraft(name: string | null, stored: string | null): Draft | null {
  if (!name) return null
  const draft = parsed(remembered(name))
  if (draft?.follows === stored && draft.days.length) return draft
  remember(name, null)
  return null
}

function parsed(text: string | null): Draft | null {
  try {
    return JSON.parse(text ?? 'null')
  } catch {
    return null
  }
}
