/**
 * Renders a line with a title and a summary that expands when pressed. Its body is rendered only while it is open.
 * Every section of a screen is such a line, and so can be the items in a section (days, meals).
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { AsyncDirective, directive } from 'lit-html/async-directive.js'
import { parsed, remember, remembered } from '../device/memory.ts'
import { keepInView } from './keep-in-view.ts'
import { orFailed } from './loading.ts'
import { showOpened } from './under-thumb.ts'

export interface Fold {
  /** The element's id. `jumpTo` finds the line by it, and the device remembers by it which lines were left open. */
  id: string
  /** An emoji. */
  icon?: string
  title: unknown
  /**
   * The content in a few words. Hidden while the line is open. Empty if there is nothing to tell: the line then steps
   * back. Leave it out for a line that never has any, such as a form for something new.
   */
  summary?: unknown
  /** A small chart beside the summary: `trend(…)`. */
  trend?: unknown
  /** Use it if something in the line needs an answer. Null while that isn't known; afterwards, changes have no effect. */
  startsOpen?: boolean | null
  /** The device doesn't remember that the line was left open. */
  forgets?: true
  /** The body is an editor or a chat: while open, the line takes the full width and its title is larger. */
  editor?: boolean
  /** One or two buttons for the whole content, shown beside the title while it is open. */
  tools?: unknown
  /** The line's main button, always shown. */
  action?: unknown
  /** The heading level of the title. 2 by default, for a section of the screen. */
  level?: number
  /** Lets an editor control whether the line is open. The device then doesn't remember it. */
  held?: { isOpen: boolean; toggle(): void }
  body(): unknown
}

class FoldedLine extends AsyncDirective {
  #fold!: Fold
  #isOpen?: boolean

  render(fold: Fold): TemplateResult {
    this.#isOpen ??=
      fold.startsOpen ||
      isAwaited(fold.id) ||
      (!fold.forgets && wasLeftOpen(fold.id)) ||
      (fold.startsOpen === null ? undefined : false)
    if (fold.held) this.#isOpen = fold.held.isOpen
    this.#fold = fold
    return this.#view()
  }

  #open(isOpen: boolean): void {
    this.#isOpen = isOpen
    this.setValue(this.#view())
  }

  #press = ({ currentTarget }: Event): void => {
    const line = (currentTarget as Element).closest('.fold')
    void showOpened(() => (line?.isConnected && this.#isOpen ? line : null))
    if (this.#fold.held) {
      this.#fold.held.toggle()
      return
    }
    this.#open(!this.#isOpen)
    const lines = openLines()
    if (this.#isOpen) lines.add(this.#fold.id)
    else lines.delete(this.#fold.id)
    remember(KEY, JSON.stringify([...lines]))
  }

  #view(): TemplateResult {
    const { id, icon, title, summary, trend, editor, tools, action, level, body } = this.#fold
    const isOpen = !!this.#isOpen
    const shownTools = (isOpen && tools) || nothing
    return html`
      <section id=${id} class=${`fold ${isOpen ? 'open' : ''} ${editor ? 'editor' : ''} ${'summary' in this.#fold ? '' : 'leads'}`} @reveal=${this.#reveal}>
        <header>
          <h2 aria-level=${level ?? nothing}>
            <button type="button" aria-expanded=${isOpen} @click=${this.#press}>
              ${icon ? html`<i aria-hidden="true">${icon}</i>` : nothing}<span class="title">${title}</span>${
                isOpen
                  ? nothing
                  : html`<span class="gist">${typeof summary === 'string' ? withWholeNumbers(summary) : (summary ?? nothing)}</span>${trend ?? nothing}`
              }
            </button>
          </h2>
          ${action || shownTools !== nothing ? html`<div class="tools">${shownTools}${action ?? nothing}</div>` : nothing}
        </header>
        ${isOpen ? html`<div class="body">${orFailed(body)}</div>` : nothing}
      </section>`
  }

  #reveal = (event: Event): void => {
    event.stopPropagation()
    event.preventDefault() // tells `jumpTo` that the line exists
    if (this.#isOpen) return
    if (this.#fold.held) this.#fold.held.toggle()
    else this.#open(true)
  }
}

const foldedLine = directive(FoldedLine)

/** Keeps numbers whole where a summary is cut off: 66.4 without its first digit would read 6.4. */
const withWholeNumbers = (text: string): unknown =>
  text.split(/(\S*\d\S*)/).map((part, index) => (index % 2 ? html`<span class="whole">${part}</span>` : part))

export const fold = (fold: Fold): TemplateResult => html`${foldedLine(fold)}`

/** Renders a line that stands alone, on a surface of its own. */
export const foldCard = (fold: Fold): TemplateResult => html`<div class="surface">${foldedLine(fold)}</div>`

/** Lists facts for a summary. A fact that doesn't fit is left out completely: a number cut short is a wrong number. */
export const inPieces = (facts: readonly unknown[]): TemplateResult => html`
  <span class="pieces">${facts.filter(Boolean).map((fact, index) => html`<span>${index ? '· ' : ''}${fact}</span>`)}</span>`

/** Scrolls to a section and opens it. The device doesn't remember this: only a press on the line itself counts. */
export function jumpTo(id: string): void {
  const element = document.getElementById(id)
  const isThere = element?.dispatchEvent(new Event('reveal', { cancelable: true })) === false
  awaited = isThere ? null : id
  element?.querySelector<HTMLElement>('button')?.focus({ preventScroll: true })
  void keepInView(id)
}

/** The section that a jump led to before its code had loaded. It opens as soon as it is rendered. */
let awaited: string | null = null

function isAwaited(id: string): boolean {
  if (awaited !== id) return false
  awaited = null
  return true
}

export const wasLeftOpen = (id: string): boolean => openLines().has(id)

/** The storage key for the ids of the lines that were left open on this page. */
const KEY = `zv_open_lines${globalThis.location?.pathname ?? ''}`

const openLines = (): Set<string> => new Set(parsed<string[]>(remembered(KEY)))
