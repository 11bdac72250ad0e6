/** Requests for AI-built plans: the choices of workouts a week and muscle focus, and what the typed text implies. */

export const WORKOUTS_A_WEEK = [2, 3, 4, 5, 6] as const

export const FOCUS_HE: Readonly<Record<string, string>> = {
  chest: 'חזה',
  back: 'גב',
  legs: 'רגליים',
  glutes: 'ישבן',
  shoulders: 'כתפיים',
  arms: 'ידיים',
  arms_chest: 'ידיים וחזה',
}

/** Recommends three workouts a week for women, and four otherwise. Older rows store the gender in other words. */
export function recommendedWorkouts(gender: string | null | undefined): number {
  const text = (gender ?? '').trim().toLowerCase()
  return text.startsWith('נק') || ['female', 'f', 'woman', 'אישה'].includes(text) ? 3 : 4
}

/** Returns the prompt line with the coach's choices. */
export function planPickerLine(workouts: string | number, focus: string): string {
  const emphasis = focus ? `דגש ${FOCUS_HE[focus] ?? focus}` : 'ללא דגש לקבוצת שריר מסוימת'
  return [workouts ? `${workouts} אימונים בשבוע` : '', emphasis].filter(Boolean).join(' · ')
}

const LONG_REQUEST = 80
const SPLIT = /push|pull|upper|lower|יום [אבגד]|ppl|a\/b/i

/** Tells whether the request describes its own weekly split. The coach's default template is then left out. */
export const hasCustomStructure = (request: string): boolean =>
  request.length > LONG_REQUEST && SPLIT.test(request)

const POWERLIFTING = /פאוור ?ליפטינג|powerlifting|כוח מרבי|1rm|תחרות כוח/i

/** Tells whether to use the powerlifting rules, by the trainee's goal or by the words of the request. */
export const isPowerlifting = (goal: string | null, request: string): boolean =>
  goal === 'powerlifting' || POWERLIFTING.test(request)
