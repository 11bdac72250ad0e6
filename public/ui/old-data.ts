/**
 * Says that a page or a window shows old data: a list that could not be read again looks as if nothing were new. One
 * line for all of them, under the bar or title, so that nothing moves when it comes and goes.
 */
import { html, nothing, render } from 'lit-html'
import { press } from './button.ts'
import { dayMonth, time } from './dates.ts'

interface Old {
  /** When it was read, in milliseconds. */
  readAt: number
  reload(): unknown
}

/** What the page or window that is being rendered shows of old data. */
let inSight: Map<object, Old> | null = null
const lines = new WeakMap<Element, HTMLElement>()

/** Called by whoever gives old data to a view; not counted while nothing is rendered. */
export const showsOld = (data: object, old: Old): void => void inSight?.set(data, old)

/** Renders a page or window, and says above it how old its data is. */
export function withAge(place: HTMLElement, draw: () => void): void {
  const around = inSight
  const own = new Map<object, Old>()
  inSight = own
  try {
    draw()
  } finally {
    inSight = around
  }
  if (own.size || lines.has(place)) say(place, [...own.values()])
}

function say(place: HTMLElement, old: readonly Old[]): void {
  const line = lines.get(place) ?? document.createElement('div')
  line.className = 'old-data'
  line.role = 'status'
  lines.set(place, line)
  const host = place.querySelector(':scope > header, main') ?? place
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
