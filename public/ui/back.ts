/**
 * Back closes what lies on top: a phone's gesture and a browser's button close the open window first, and
 * leave the page only when nothing is open. For that, the history holds one entry for each thing that is open.
 */
interface Layer {
  close(): unknown
}

const open: Layer[] = []
const depthOf = (state: unknown): number => (state as { layers?: number } | null)?.layers ?? 0
/** Entries that a reload left behind. */
let left = typeof history === 'undefined' ? 0 : depthOf(history.state)
let depth = left
let steppingBack = 0
const waiting: (() => void)[] = []

/**
 * Registers something that Back closes. When `close` gives false, it stays open and so does its place in
 * the history. The function returned ends it, and completes when the history is in order again: navigate
 * only then, or the step back would cancel the navigation.
 */
export function onBack(close: () => unknown): () => Promise<void> {
  const layer: Layer = { close }
  open.push(layer)
  follow()
  return () => {
    const place = open.indexOf(layer)
    if (place >= 0) open.splice(place, 1)
    return new Promise((done) => {
      waiting.push(done)
      follow()
    })
  }
}

/** Brings the history to as many entries as things are open, one move at a time. */
function follow(): void {
  if (steppingBack) return
  const wanted = left + open.length
  while (depth < wanted) {
    depth += 1
    history.pushState({ ...history.state, layers: depth }, '')
  }
  if (depth > wanted) {
    // Should the browser swallow the step, nobody waits for ever.
    steppingBack = window.setTimeout(arrive, 500, wanted)
    history.go(wanted - depth)
  } else {
    for (const done of waiting.splice(0)) done()
  }
}

function arrive(at: number): void {
  clearTimeout(steppingBack)
  steppingBack = 0
  depth = at
  left = Math.min(left, at)
  follow()
}

async function closeOne(layer: Layer): Promise<void> {
  if ((await layer.close()) === false) {
    open.push(layer)
    follow()
  }
}

globalThis.addEventListener?.(
  'popstate',
  (event) => {
    const at = depthOf(event.state)
    if (!steppingBack && at === depth) return // an entry of the page itself
    event.stopImmediatePropagation()
    if (steppingBack) return arrive(at)
    depth = at
    left = Math.min(left, at)
    open
      .splice(at - left)
      .reverse()
      .forEach(closeOne)
  },
  true,
)
