/**
 * A field that is stored with each choice. One write at a time: quick choices can't overtake each other, the last one
 * wins, and those between are never sent.
 */
import { changed } from '../ui/draw.ts'

/** Of a list: the arrow keys pass over choices that nobody means. So many milliseconds a choice stands before it is stored. */
export const RESTS = 600

/** `store` tells its own failure; then what is stored shows again. `whose`: the address of the person it belongs to. */
export function lastChoice<Value>(store: (whose: string, value: Value) => Promise<unknown>, rests = 0) {
  /** The newest choice for each, until it is stored or refused. */
  const open = new Map<string, { value: Value }>()
  async function rested(whose: string): Promise<{ value: Value }> {
    const now = open.get(whose)!
    await pause(rests)
    return open.get(whose) === now ? now : rested(whose)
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
          if (rests) sent = await rested(whose)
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
