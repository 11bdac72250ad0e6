/** Shows suggestions under a field while the user types. Only one list is open at a time; it closes on blur. */
import { html, nothing, render } from 'lit-html'
import { showPopover } from './popover.ts'

interface Suggestion {
  text: unknown
  /** Small text beside it: the muscle, the calories. */
  note?: unknown
  /** Selected in advance, so that Enter picks it. */
  isMeant?: boolean
  pick(): void
}

interface Open {
  input: HTMLElement
  /** The element that the list is aligned with: the input or a wider one around it. */
  above: HTMLElement
  list: HTMLElement
  end: AbortController
}

let open: Open | undefined

/**
 * Call it from the field's `input` with the matching suggestions; an empty list closes it. `head` is a fixed line above
 * them. For a narrow field, pass a wider element as `above`, and the list gets its width. Does nothing if the user has
 * left the field, so it may also be called when suggestions arrive late.
 */
export function suggest(
  input: HTMLElement,
  suggestions: readonly Suggestion[],
  head?: string,
  above = input,
): void {
  if (!input.matches(':focus')) return
  if (open?.input !== input || !suggestions.length) endSuggestions()
  if (!suggestions.length) return
  open ??= openUnder(input, above)
  const pick = (suggestion: Suggestion) => (event: Event) => {
    event.preventDefault() // the field keeps the focus
    endSuggestions()
    suggestion.pick()
  }
  render(
    [
      head ? html`<p class="head-line">${head}</p>` : nothing,
      suggestions.map(
        ({ text, note }, index) => html`
          <button type="button" role="option" tabindex="-1" class="item" aria-selected="false" @pointerdown=${keepFocus} @click=${pick(suggestions[index]!)}>
            <span class="grow">${text}</span>${note ? html`<small class="quiet">${note}</small>` : nothing}
          </button>`,
      ),
    ],
    open.list,
  )
  for (const [index, option] of optionsOf(open).entries())
    option.ariaSelected = String(!!suggestions[index]!.isMeant)
  placeList()
}

export function endSuggestions(): void {
  open?.end.abort()
  open?.list.remove()
  open = undefined
}

const optionsOf = ({ list }: Open) => [...list.querySelectorAll<HTMLElement>('[role="option"]')]

const keepFocus = (event: Event) => event.preventDefault()

function openUnder(input: HTMLElement, above: HTMLElement): Open {
  const list = document.createElement('div')
  list.className = 'suggestions'
  list.role = 'listbox'
  list.addEventListener('mousedown', keepFocus)
  ;(input.closest('dialog') ?? document.body).append(list)
  showPopover(list)
  const end = new AbortController()
  const { signal } = end
  input.addEventListener('keydown', walk, { signal })
  input.addEventListener('blur', () => endSuggestions(), { signal })
  window.addEventListener('scroll', placeList, { signal, capture: true, passive: true })
  window.addEventListener('resize', placeList, { signal })
  visualViewport?.addEventListener('resize', placeList, { signal })
  visualViewport?.addEventListener('scroll', placeList, { signal })
  return { input, above, list, end }
}

/**
 * Places the list under the field, or above it if a phone's keyboard leaves no room. It is wide enough to show names.
 */
function placeList(): void {
  if (!open) return
  const { above, list } = open
  const field = above.getBoundingClientRect()
  // On an iPhone, the keyboard makes the visible area smaller and moves it down the page.
  const { offsetTop: top, height } = visualViewport ?? { offsetTop: 0, height: innerHeight }
  const bottom = top + height
  const fitsBelow = field.bottom + Math.min(list.scrollHeight, 180) < bottom
  list.style.width = `${Math.max(field.width, Math.min(300, innerWidth - 16))}px`
  list.style.left = `${Math.max(8, field.right - list.offsetWidth)}px`
  list.style.maxHeight = `${(fitsBelow ? bottom - field.bottom : field.top - top) - 12}px`
  list.style.top = `${fitsBelow ? field.bottom + 4 : field.top - list.offsetHeight - 4}px`
}

function walk(event: KeyboardEvent): void {
  const options = open ? optionsOf(open) : []
  const at = options.findIndex((option) => option.ariaSelected === 'true')
  if (event.key === 'Escape') {
    event.preventDefault() // closes only the list, not the dialog around it
    endSuggestions()
  } else if (event.key === 'Enter' && at >= 0) {
    event.preventDefault()
    options[at]!.click()
  } else if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
    event.preventDefault()
    const next = options.at((at + (event.key === 'ArrowDown' ? 1 : at < 0 ? 0 : -1)) % options.length)
    for (const option of options) option.ariaSelected = String(option === next)
    next?.scrollIntoView({ block: 'nearest' })
  }
}
