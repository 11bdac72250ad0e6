/** What the coach picks before he asks the AI for a plan: workouts a week and an emphasis. */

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

/** Three workouts a week for a woman, else four. Older rows hold the gender in other words. */
export function recommendedWorkouts(gender: string | null | undefined): number {
  const text = (gender ?? '').trim().toLowerCase()
  return text.startsWith('נק') || ['female', 'f', 'woman', 'אישה'].includes(text) ? 3 : 4
}

/** The line of the request that tells the AI what was picked. */
export function planPickerLine(workouts: string | number, focus: string): string {
  const emphasis = focus ? `דגש ${FOCUS_HE[focus] ?? focus}` : 'ללא דגש לקבוצת שריר מסוימת'
  return [workouts ? `${workouts} אימונים בשבוע` : '', emphasis].filter(Boolean).join(' · ')
}

const LONG_REQUEST = 80
const SPLIT = /push|pull|upper|lower|יום [אבגד]|ppl|a\/b/i

/** A detailed request has a week of its own: then the coach's default template stays out of it. */
export const hasCustomStructure = (request: string): boolean =>
  request.length > LONG_REQUEST && SPLIT.test(request)

const POWERLIFTING = /פאוור ?ליפטינג|powerlifting|כוח מרבי|1rm|תחרות כוח/i

/** By his goal, or by the coach's words: strength for a competition is built by rules of its own. */
export const isPowerlifting = (goal: string | null, request: string): boolean =>
  goal === 'powerlifting' || POWERLIFTING.test(request)
