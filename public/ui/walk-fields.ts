/** Moves through an editor's fields as in a spreadsheet: Enter goes to the next field, the arrow keys up and down. */

interface Walk {
  /** A selector for the fields where Enter stops, in page order. A closed line among them is opened and entered. */
  fields: string
  /** A selector for the rows. The arrow keys move between them and stay in the same column. */
  row: string
  /**
   * A selector for the fields that Enter skips, such as filled ones. Pressed inside one, Enter goes to the next field.
   */
  passed?: string
  /** Called when the user presses Enter and no field is left. */
  goOn?(): void
}

/** Returns a `keydown` listener for the element around the fields. */
export const walkFields =
  ({ fields, row, passed, goOn }: Walk) =>
  (event: KeyboardEvent): void => {
    const field = event.target as HTMLElement
    // Enter may just have picked a suggestion.
    if (event.defaultPrevented || !field.matches(fields) || isFolded(field)) return
    const fieldsOf = (container?: Element | null) => [
      ...(container?.querySelectorAll<HTMLElement>(fields) ?? []),
    ]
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
