/**
 * Tells the user that a page or dialog shows old data. Otherwise a list that failed to reload would look up to date.
 * All old data shares one line under the bar or title, so that nothing moves when the line appears or disappears.
 */
import { html, nothing, render } from 'lit-html'
import { press } from './button.ts'
import { dayMonth, time } from './dates.ts'

interface Old {
  /** When the data was loaded, in ms since 1970. */
  readAt: number
  reload(): unknown
}

/** The old data shown by the page or dialog that is being rendered. Null between renders. */
let shownOldData: Map<object, Old> | null = null
const lines = new WeakMap<Element, HTMLElement>()

/** Registers old data that a view is about to show. Has no effect outside a render. */
export const registerOldData = (data: object, old: Old): void => void shownOldData?.set(data, old)

/** Renders a page or dialog, and says above it how old its data is. */
export function renderWithAge(container: HTMLElement, draw: () => void): void {
  const around = shownOldData
  const own = new Map<object, Old>()
  shownOldData = own
  try {
    draw()
  } finally {
    shownOldData = around
  }
  if (own.size || lines.has(container)) showNotice(container, [...own.values()])
}

function showNotice(container: HTMLElement, old: readonly Old[]): void {
  const line = lines.get(container) ?? document.createElement('div')
  line.className = 'old-data'
  line.role = 'status'
  lines.set(container, line)
  const host = container.querySelector(':scope > header, main') ?? container
  if (line.parentElement !== host) host.prepend(line)
  const readAt = Math.min(...old.map((one) => one.readAt))
  const again = press(() => Promise.all(old.map(({ reload }) => reload())))
  render(
    old.length
      ? html`<p>לא עודכן מאז ${when(readAt)} <button type="button" @click=${again}>נסה שוב</button></p>`
      : nothing,
    line,
  )
}

const when = (moment: number): string =>
  new Date(moment).toDateString() === new Date().toDateString()
    ? time(moment)
    : `${dayMonth(moment)}, ${time(moment)}`
