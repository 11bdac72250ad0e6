/**
 * A line that tells the essential, and opens below itself. What stands in it is built only while it is open.
 * On a screen of sections each of them is such a line; what repeats in one (days, meals) can be lines too.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { AsyncDirective, directive } from 'lit-html/async-directive.js'
import { remember, remembered } from '../device/memory.ts'
import { orFailed } from './loading.ts'
import { stayWith } from './stay-with.ts'
import { showOpened } from './under-thumb.ts'

export interface Fold {
  /** Of its element: a jump finds it by this name, and the device remembers by it what was left open. */
  id: string
  /** An emoji. */
  icon?: string
  title: unknown
  /** What it comes to, in a few words. Gone while it is open, for there it stands in full. */
  summary?: unknown
  /** How it went lately, beside the summary: `trend(…)`. */
  trend?: unknown
  /** Something in it waits for an answer: it is open by itself, if that is known when it is first shown. */
  asks?: boolean
  /** A place to work in: opened, it takes the full width, and its title grows. */
  editor?: boolean
  /** What one does with the whole of it: a button or two, in its line while it is open. */
  tools?: unknown
  /** What the line is there for: it stands in it open or closed. */
  action?: unknown
  /** Of its title: 2, a section of the screen, unless given. */
  level?: number
  /** Its editor knows whether it is open, and changes that: then nothing is remembered. */
  held?: { isOpen: boolean; toggle(): void }
  body(): unknown
}

class FoldedLine extends AsyncDirective {
  #fold!: Fold
  #isOpen?: boolean

  render(fold: Fold): TemplateResult {
    this.#isOpen ??= fold.asks || isAwaited(fold.id) || wasLeftOpen(fold.id)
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
    const isOpen = this.#isOpen!
    const shownTools = (isOpen && tools) || nothing
    return html`
      <section id=${id} class=${`fold ${isOpen ? 'open' : ''} ${editor ? 'editor' : ''}`} @reveal=${this.#reveal}>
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
    event.preventDefault() // tells `jumpTo` that the line is there
    if (this.#isOpen) return
    if (this.#fold.held) this.#fold.held.toggle()
    else this.#open(true)
  }
}

const foldedLine = directive(FoldedLine)

/** Where the line ends too soon, a number goes as a whole: cut at its front, 66.4 would read 6.4. */
const withWholeNumbers = (text: string): unknown =>
  text.split(/(\S*\d\S*)/).map((part, place) => (place % 2 ? html`<span class="whole">${part}</span>` : part))

export const fold = (fold: Fold): TemplateResult => html`${foldedLine(fold)}`

/** Facts for a summary. One that finds no room is left out whole: a number that is cut is another number. */
export const inPieces = (facts: readonly unknown[]): TemplateResult => html`
  <span class="pieces">${facts.filter(Boolean).map((fact, place) => html`<span>${place ? '· ' : ''}${fact}</span>`)}</span>`

/** Goes to a section of the screen, and opens it: this once, for only a press on the line itself is remembered. */
export function jumpTo(id: string): void {
  const place = document.getElementById(id)
  const isThere = place?.dispatchEvent(new Event('reveal', { cancelable: true })) === false
  awaited = isThere ? null : id
  place?.querySelector<HTMLElement>('button')?.focus({ preventScroll: true })
  void stayWith(id)
}

/** The section that a jump led to before its code had loaded. It opens as soon as it is rendered. */
let awaited: string | null = null

function isAwaited(id: string): boolean {
  if (awaited !== id) return false
  awaited = null
  return true
}

export const wasLeftOpen = (id: string): boolean => openLines().has(id)

/** What somebody left open on this page, by its id. */
const KEY = `zv_open_lines${globalThis.location?.pathname ?? ''}`

function openLines(): Set<string> {
  try {
    return new Set(JSON.parse(remembered(KEY) ?? '[]'))
  } catch {
    return new Set()
  }
}
