/** The order of the list, and finding somebody in it. */
import { onFirstUse } from '../../../domain/on-first-use.ts'

const names = onFirstUse(() => new Intl.Collator('he', { numeric: true, sensitivity: 'base' }))
const addresses = onFirstUse(() => new Intl.Collator('he'))

interface Named {
  name: string | null
  email: string
}

/** By name, those without one at the end. */
export function byClientName(a: Named, b: Named): number {
  const first = a.name?.trim() ?? ''
  const second = b.name?.trim() ?? ''
  if (first && second) return names().compare(first, second)
  if (!first && !second) return addresses().compare(a.email, b.email)
  return first ? -1 : 1
}

/** Those whose name or address holds the text. */
export function matching<Person extends Named>(people: readonly Person[], text: string): readonly Person[] {
  const wanted = text.trim().toLowerCase()
  if (!wanted) return people
  return people.filter(({ name, email }) => `${name ?? ''}\n${email}`.toLowerCase().includes(wanted))
}
