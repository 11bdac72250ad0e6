/** In an editor the keyboard walks as in a sheet: Enter goes on, and the arrows go up and down in a column. */

interface Walk {
  /** Selects what Enter stops at, in the order of the page. A folded line among them is opened, and walked into. */
  fields: string
  /** Selects the rows among which the arrows keep the column. */
  row: string
  /** Selects what Enter passes by, such as what is filled in already. From one of them it goes on to the next. */
  passed?: string
  /** What Enter does behind the last of them. */
  goOn?(): void
}

/** A `keydown` listener for what holds the fields. */
export const walkFields =
  ({ fields, row, passed, goOn }: Walk) =>
  (event: KeyboardEvent): void => {
    const field = event.target as HTMLElement
    // Enter may just have picked a suggestion.
    if (event.defaultPrevented || !field.matches(fields) || isFolded(field)) return
    const fieldsOf = (place?: Element | null) => [...(place?.querySelectorAll<HTMLElement>(fields) ?? [])]
    const here = field.closest(row)
    const column = fieldsOf(here).indexOf(field)
    const all = fieldsOf(event.currentTarget as Element)
    const behind = all.slice(all.indexOf(field) + 1)
    const next = {
      Enter: behind.find((other) => !passed || field.matches(passed) || !other.matches(passed)),
      ArrowDown: fieldsOf(here?.nextElementSibling)[column],
      ArrowUp: fieldsOf(here?.previousElementSibling)[column],
    }[event.key]
    if (event.key === 'Enter' && !next && goOn) {
      event.preventDefault()
      goOn()
    }
    if (!next) return
    event.preventDefault()
    if (isFolded(next)) {
      const line = next.parentElement
      next.click()
      fieldsOf(line)[0]?.focus()
    } else {
      next.focus()
    }
  }

const isFolded = (field: Element): boolean => field.ariaExpanded === 'false'
