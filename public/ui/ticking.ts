/** A view that time changes: it is drawn anew by itself, and nothing else with it. */
import { AsyncDirective, directive } from 'lit-html/async-directive.js'

class Ticking extends AsyncDirective {
  #read: () => unknown = () => ''
  #timer?: ReturnType<typeof setInterval>

  /** Also at once when the page is looked at again: hidden, it may have stood still. */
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
