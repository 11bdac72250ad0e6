/** Whom to advise against losing fat: people under 18, and those who already weigh too little for their height. */
import type { BodyFacts } from './body-facts.ts'
import { burntAtRest } from './calorie-calculator.ts'
import { isWoman } from './genders.ts'

const ADULT = 18
/** Below this body mass index, an adult is underweight. */
const LEAST_BMI = 18.5

/** Returns the advice, or null if nothing that is known speaks against losing fat. */
export function adviceAgainstFatLoss({
  age,
  height,
  current_weight: weight,
}: Omit<BodyFacts, 'gender'>): string | null {
  if (age && age < ADULT) return `לא מומלץ לרדת בשומן לפני גיל ${ADULT} — ${DOCTOR}`
  if (height && weight && weight / (height / 100) ** 2 < LEAST_BMI)
    return `לא מומלץ לרדת בשומן כשהמשקל כבר נמוך ביחס לגובה — ${DOCTOR}`
  return null
}

const DOCTOR = 'קודם כול כדאי להתייעץ עם רופא.'

/** Menus never meet their calories exactly. */
const TOLERANCE = 0.95

/** Whether the body burns more than these calories a day without any workout. False if too little is known. */
function isTooLittle(calories: number, { gender, age, height, current_weight: weight }: BodyFacts): boolean {
  if (!calories || !age || !height || !weight) return false
  const sex = gender && !isWoman(gender) ? 'm' : 'f'
  return calories < burntAtRest({ sex, w: weight, h: height, a: age }) * TOLERANCE
}

/**
 * Returns the advice if the menu is for losing fat, by one of its goals or by the day's calories. Null: it isn't, or nothing
 * speaks against it.
 */
export const adviceOnMenu = (
  person: BodyFacts,
  { goals = [], calories }: { goals?: readonly string[]; calories: number },
): string | null =>
  goals.includes('cut') || isTooLittle(calories, person) ? adviceAgainstFatLoss(person) : null

/** Returns the rule for an AI that answers the trainee's questions. Empty if nothing speaks against losing fat. */
export const fatLossRule = (person: BodyFacts): string => (adviceAgainstFatLoss(person) ? RULE : '')

const RULE = `המתאמן עוד לא בן ${ADULT}, או שהמשקל שלו נמוך ביחס לגובה. אל תסביר לו איך לרדת במשקל או בשומן ואל תציע לו לאכול פחות מהיעד שלו, גם אם הוא מבקש. אמור לו להתייעץ קודם עם רופא.`
