/**
 * Back closes what lies on top: a phone's gesture and a browser's button close the open window first, and
 * leave the page only when nothing is open. For that, the history holds one entry for each thing that is open.
 */
interface Layer {
  close(): unknown
}

const open: Layer[] = []
const waiting: (() => void)[] = []
const depthOf = (state: unknown): number => (state as { layers?: number } | null)?.layers ?? 0

/** How many entries the history holds for open things. After a reload, what opens next takes over what is left. */
let depth = depthOf(globalThis.history?.state)
let steppingBack: ReturnType<typeof setTimeout> | undefined

/**
 * Registers something that Back closes. When `close` gives false, it stays open and keeps its place in the
 * history. The function returned ends it, and completes when the history is in order again: navigate only
 * then, or the step back would cancel the navigation.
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
  // A step back stays on this page, and must not undo where somebody has scrolled since.
  if (depth < open.length) history.scrollRestoration = 'manual'
  while (depth < open.length) {
    depth += 1
    history.pushState({ ...history.state, layers: depth }, '')
  }
  if (depth > open.length) {
    // Should the browser swallow the step, nobody waits for ever.
    steppingBack = setTimeout(arrive, 500, open.length)
    history.go(open.length - depth)
  } else {
    for (const done of waiting.splice(0)) done()
  }
}

function arrive(at: number): void {
  clearTimeout(steppingBack)
  steppingBack = undefined
  depth = at
  follow()
}

async function leave(layer: Layer): Promise<void> {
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
    const closing = open.splice(at).reverse()
    const isLeftOver = at < depth && !closing.length
    depth = at
    // What it stood for was open before a reload: no press of Back is without an answer.
    if (isLeftOver) waiting.push(() => history.back())
    if (closing.length) closing.forEach(leave)
    else follow()
  },
  true,
)
