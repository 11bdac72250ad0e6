/** The choices for a trainee's gender. */
export const GENDERS = [
  ['male', '♂ גבר'],
  ['female', '♀ אישה'],
] as const

/** Older rows store the gender in other words. */
export function isWoman(gender: string | null | undefined): boolean {
  const text = (gender ?? '').trim().toLowerCase()
  return text.startsWith('נק') || ['female', 'f', 'woman', 'אישה'].includes(text)
}

/** Returns undefined for an unknown gender. */
export const genderName = (gender: string | null): string | undefined =>
  GENDERS.find(([value]) => value === gender)?.[1]
