/**
 * A field that is stored with each choice. One write at a time: quick choices can't overtake each other, the last one
 * wins, and those between are never sent.
 */
import { changed } from '../ui/draw.ts'

/** `store` tells its own failure; then what is stored shows again. `whose`: the address of the person it belongs to. */
export function lastChoice<Value>(store: (whose: string, value: Value) => Promise<unknown>) {
  /** The newest choice for each, until it is stored or refused. */
  const open = new Map<string, { value: Value }>()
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
