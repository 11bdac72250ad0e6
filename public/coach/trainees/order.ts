/** The order of the list: by name, those without one at the end. */
const names = new Intl.Collator('he', { numeric: true, sensitivity: 'base' })
const addresses = new Intl.Collator('he')

interface Named {
  name: string | null
  email: string
}

export function byClientName(a: Named, b: Named): number {
  const first = a.name?.trim() ?? ''
  const second = b.name?.trim() ?? ''
  if (first && second) return names.compare(first, second)
  if (!first && !second) return addresses.compare(a.email, b.email)
  return first ? -1 : 1
}
