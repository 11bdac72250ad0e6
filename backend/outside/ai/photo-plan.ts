/**
 * Stands in for the AI that builds a plan from body photos. It can't see them, so it only fills the days that the
 * request names with the exercises listed there.
 */
import type { Kind } from './request.ts'
import { daysOf, LEGS, PULL, PUSH, UPPER } from './workouts.ts'

/** "יום 1=Push (דחיפה) · יום 2=רגליים" */
const DAY = /יום \d+\s*=\s*([^·\n]+)/g
/** "סקוואט [4 ראשי/…]" */
const EXERCISE = /^[-•\s]*(.+?) \[([^\]/]*)[^\]]*\]$/gm

const splitOf = (day: string) =>
  /push/i.test(day) ? PUSH : /pull/i.test(day) ? PULL : /legs|רגליים/i.test(day) ? LEGS : UPPER

export const photoPlan: Kind = {
  of: 'photo-plan',
  // The system text differs for each trainee, so this is how the message begins.
  begins: 'בנה את התוכנית לפי החוקים',
  answer({ system }) {
    const exercises = [...system.matchAll(EXERCISE)].map(([, name, muscle]) => ({
      name: name!,
      muscle: muscle!,
    }))
    const names = [...system.matchAll(DAY)].map(([, day]) => day!.trim().replace(/[.,;]$/, ''))
    const days = daysOf(names.map(splitOf), exercises)
    const [, least = 8, most = 12] = /(\d+)-(\d+)/.exec(/6-1[25]/.exec(system)?.[0] ?? '') ?? []
    const set = { reps_min: Number(least), reps_max: Number(most), recommended_kg: 0 }
    return names.map((day, index) => ({
      day,
      muscles: splitOf(day).muscles,
      exercises: days[index]!.map((name) => ({
        name,
        sets: ['warm_up', 'working', 'working'].map((set_type) => ({ ...set, set_type })),
      })),
    }))
  },
}
