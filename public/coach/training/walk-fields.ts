/**
 * In a day the keyboard walks as in a sheet: Enter goes on, from the last set of all to the button that adds an
 * exercise, and the arrows go up and down among the sets.
 */
export function walkFields(event: KeyboardEvent): void {
  const field = event.target as HTMLElement
  // Enter may just have picked a suggestion.
  if (event.defaultPrevented || !field.matches(fields)) return
  const row = field.closest('.set')
  const column = fieldsOf(row).indexOf(field)
  const all = fieldsOf(event.currentTarget as Element)
  const next = {
    Enter: all[all.indexOf(field) + 1],
    ArrowDown: fieldsOf(row?.nextElementSibling)[column],
    ArrowUp: fieldsOf(row?.previousElementSibling)[column],
  }[event.key]
  if (!next) return
  event.preventDefault()
  next.focus()
}

const fields = '.day-name .input, .exercise .name, .set input, .add-exercise'
const fieldsOf = (place?: Element | null) => [...(place?.querySelectorAll<HTMLElement>(fields) ?? [])]
