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

/** Tells the AI how to address the trainee. The app's own texts are masculine, so that is the form for anybody else. */
export function addressRule(gender: string | null | undefined): string {
  if (isWoman(gender)) return 'המתאמנת היא אישה. פנה אליה בלשון נקבה בלבד.'
  return gender ? 'המתאמן הוא גבר. פנה אליו בלשון זכר בלבד.' : 'פנה למתאמן בלשון זכר.'
}

/** Returns undefined for an unknown gender. */
export const genderName = (gender: string | null): string | undefined =>
  GENDERS.find(([value]) => value === gender)?.[1]
