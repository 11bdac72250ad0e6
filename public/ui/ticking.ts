/**
 * Renders a view that changes with time, such as a countdown, twice a second without rendering the rest of the page.
 */
import { AsyncDirective, directive } from 'lit-html/async-directive.js'

class Ticking extends AsyncDirective {
  #read: () => unknown = () => ''
  #timer?: ReturnType<typeof setInterval>

  /** Also called when the page becomes visible again, because browsers slow down timers of hidden pages. */
  #draw = (): void => this.setValue(this.#read())

  render(read: () => unknown): unknown {
    this.#read = read
    if (this.#timer === undefined && this.isConnected) this.reconnected()
    return read()
  }

  override reconnected(): void {
    this.#timer = setInterval(this.#draw, 500)
    document.addEventListener('visibilitychange', this.#draw)
  }

  override disconnected(): void {
    clearInterval(this.#timer)
    this.#timer = undefined
    document.removeEventListener('visibilitychange', this.#draw)
  }
}

export const ticking = directive(Ticking)
