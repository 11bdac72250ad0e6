/** Sorts and searches the list of trainees. */
import { localPart } from '../../../domain/address.ts'
import { onFirstUse } from '../../../domain/on-first-use.ts'

const names = onFirstUse(() => new Intl.Collator('he', { numeric: true, sensitivity: 'base' }))
const addresses = onFirstUse(() => new Intl.Collator('he'))

interface Named {
  name: string | null
  email: string
}

/** Compares by name. Trainees without a name come last. */
export function byClientName(a: Named, b: Named): number {
  const first = a.name?.trim() ?? ''
  const second = b.name?.trim() ?? ''
  if (first && second) return names().compare(first, second)
  if (!first && !second) return addresses().compare(a.email, b.email)
  return first ? -1 : 1
}

const wordsOf = (text: string | null): string[] =>
  text
    ?.toLowerCase()
    .split(/[\s־-]+/)
    .filter(Boolean) ?? []

/** Returns the people whom the text names in whole words: "דנה" means "דנה לוי", but not "ירדנה כהן". */
export function named<Person extends Named>(people: readonly Person[], text: string): readonly Person[] {
  const words = wordsOf(text)
  const address = text.trim().toLowerCase()
  return people.filter(
    ({ name, email }) =>
      (words.length && words.every((word) => wordsOf(name).includes(word))) ||
      [email, localPart(email)].includes(address),
  )
}

/** Returns the people whose name or address contains all words of the text, in any order. */
export function matching<Person extends Named>(people: readonly Person[], text: string): readonly Person[] {
  const words = text.toLowerCase().split(/\s+/).filter(Boolean)
  if (!words.length) return people
  const holdsAll = (written: string | null) => words.every((word) => written?.toLowerCase().includes(word))
  return people.filter(({ name, email }) => holdsAll(name) || holdsAll(email))
}
