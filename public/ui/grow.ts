/** Lets text areas grow with their text where the browser doesn't: Safari has `field-sizing` only from 26.2 on. */
import { noChange } from 'lit-html'
import { Directive, directive, type ElementPart } from 'lit-html/directive.js'

const isNative = globalThis.CSS?.supports('field-sizing', 'content') ?? true

const waiting = new Set<HTMLTextAreaElement>()
const fitted = new WeakMap<HTMLTextAreaElement, string>()

class GrowsWithText extends Directive {
  render(): unknown {
    return noChange
  }

  override update({ element }: ElementPart) {
    if (!isNative) fitSoon(element as HTMLTextAreaElement)
    return noChange
  }
}

/** Put it on a `<textarea>`. */
export const growsWithText = directive(GrowsWithText)

if (!isNative)
  document.addEventListener('input', ({ target }) => {
    if (target instanceof HTMLTextAreaElement) fitSoon(target)
  })

/** Measures after the whole page is rendered, so that many text areas need only one layout. */
function fitSoon(area: HTMLTextAreaElement): void {
  if (!waiting.size) queueMicrotask(fitAll)
  waiting.add(area)
}

function fitAll(): void {
  const areas = [...waiting].filter((area) => area.offsetHeight && fitted.get(area) !== area.value)
  waiting.clear()
  const parents = areas.map((area) => area.parentElement!)
  // Keep the parents' height while measuring: otherwise the page would get shorter and scroll.
  const parentHeights = parents.map(({ offsetHeight }) => offsetHeight)
  for (const [index, area] of areas.entries()) {
    parents[index]!.style.minBlockSize = `${parentHeights[index]}px`
    area.style.blockSize = '0'
  }
  const heights = areas.map((area) => area.scrollHeight + area.offsetHeight - area.clientHeight)
  for (const [index, area] of areas.entries()) {
    area.style.blockSize = `${heights[index]}px`
    parents[index]!.style.removeProperty('min-block-size')
    fitted.set(area, area.value)
  }
}
