/** The choices for a trainee's gender. */
export const GENDERS = [
  ['male', '♂ גבר'],
  ['female', '♀ אישה'],
] as const

/** Returns undefined for an unknown gender. */
export const genderName = (gender: string | null): string | undefined =>
  GENDERS.find(([value]) => value === gender)?.[1]
