/**
 * Makes the browser's Back button and the phone's back gesture close the topmost dialog first. They leave the page only
 * when nothing is open. For this, the browser history has one extra entry for each open dialog.
 */
interface Layer {
  close(): unknown
}

const open: Layer[] = []
const waiting: (() => void)[] = []
const depthOf = (state: unknown): number => (state as { layers?: number } | null)?.layers ?? 0

/** The number of history entries for open dialogs. After a reload, the next dialogs reuse the entries that are left. */
let depth = depthOf(globalThis.history?.state)
let steppingBack: ReturnType<typeof setTimeout> | undefined

/**
 * Registers a dialog that Back closes by calling `close`. If `close` returns false, the dialog stays open and keeps its
 * history entry. Call the returned function when the dialog was closed another way. Wait for its promise before you
 * navigate: until then a step back in the history is pending, which would cancel the navigation.
 */
export function onBack(close: () => unknown): () => Promise<void> {
  const layer: Layer = { close }
  open.push(layer)
  syncHistory()
  return () => {
    const index = open.indexOf(layer)
    if (index >= 0) open.splice(index, 1)
    return new Promise((done) => {
      waiting.push(done)
      syncHistory()
    })
  }
}

/** Adds or removes history entries until there is one for each open dialog, one move at a time. */
function syncHistory(): void {
  if (steppingBack) return
  // Such a step back stays on the same page, so the browser must not restore an older scroll position.
  if (depth < open.length) history.scrollRestoration = 'manual'
  while (depth < open.length) {
    depth += 1
    history.pushState({ ...history.state, layers: depth }, '')
  }
  if (depth > open.length) {
    // The timeout helps if the browser ignores the step and never fires `popstate`.
    steppingBack = setTimeout(finishStep, 500, open.length)
    history.go(open.length - depth)
  } else {
    for (const done of waiting.splice(0)) done()
  }
}

function finishStep(at: number): void {
  clearTimeout(steppingBack)
  steppingBack = undefined
  depth = at
  syncHistory()
}

async function closeLayer(layer: Layer): Promise<void> {
  if ((await layer.close()) === false) {
    open.push(layer)
    syncHistory()
  }
}

globalThis.addEventListener?.(
  'popstate',
  (event) => {
    const at = depthOf(event.state)
    if (!steppingBack && at === depth) return // the page's own history entry
    event.stopImmediatePropagation()
    if (steppingBack) return finishStep(at)
    const closing = open.splice(at).reverse()
    const isLeftOver = at < depth && !closing.length
    depth = at
    // The entry belonged to a dialog from before a reload. Go back once more, or this press of Back would do nothing.
    if (isLeftOver) waiting.push(() => history.back())
    if (closing.length) closing.forEach(closeLayer)
    else syncHistory()
  },
  true,
)
