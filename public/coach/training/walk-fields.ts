/** Among the sets the keyboard walks as in a sheet: Enter goes on, the arrows go up and down. */
export function walkFields(event: KeyboardEvent): void {
  const field = event.target as HTMLElement
  const row = field.closest('.set')
  if (!row || field.tagName !== 'INPUT') return
  const column = fieldsOf(row).indexOf(field)
  const all = fieldsOf(event.currentTarget as Element)
  const next = {
    Enter: all[all.indexOf(field) + 1],
    ArrowDown: fieldsOf(row.nextElementSibling)[column],
    ArrowUp: fieldsOf(row.previousElementSibling)[column],
  }[event.key]
  if (!next) return
  event.preventDefault()
  next.focus()
}

const fieldsOf = (place: Element | null) => [...(place?.querySelectorAll<HTMLElement>('.set input') ?? [])]
