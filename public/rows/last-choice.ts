/**
 * Saves a field on every choice. Only one write runs at a time, so quick choices can't overtake each other: the last
 * one wins, and those in between are never sent.
 */
import { changed } from '../ui/draw.ts'

/** The delay for select lists, in ms, before a choice is stored: arrow keys pass over choices that nobody means. */
export const SELECT_DELAY = 600

/**
 * `store` reports its own failure; the field then shows the stored value again. `whose`: the email of the person that
 * the value belongs to. `delay`: how long a choice must stay unchanged before it is stored, in ms.
 */
export function lastChoice<Value>(store: (whose: string, value: Value) => Promise<unknown>, delay = 0) {
  /** The newest choice for each person, until it is stored or refused. */
  const open = new Map<string, { value: Value }>()
  async function settled(whose: string): Promise<{ value: Value }> {
    const now = open.get(whose)!
    await pause(delay)
    return open.get(whose) === now ? now : settled(whose)
  }
  return {
    shown(whose: string, stored: Value): Value {
      const chosen = open.get(whose)
      return chosen ? chosen.value : stored
    },

    async choose(whose: string, value: Value): Promise<void> {
      const isStoring = open.has(whose)
      let sent = { value }
      open.set(whose, sent)
      changed()
      if (isStoring) return
      try {
        for (let stored: typeof sent | null = null; stored !== sent; sent = open.get(whose)!) {
          if (delay) sent = await settled(whose)
          stored = sent
          await store(whose, sent.value)
        }
      } finally {
        open.delete(whose)
        changed()
      }
    },
  }
}

const pause = (milliseconds: number) => new Promise((done) => setTimeout(done, milliseconds))
