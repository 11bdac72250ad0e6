/** Finds personal records that beat the whole team's best, and writes the messages about them for the team's chat. */
import { recordExerciseName, TRAINEE_EXERCISES } from './exercise-identity.ts'
import { type LoggedExercise, readExercises } from './logged-set.ts'
import { oneRepMax } from './one-rep-max.ts'
import { getBestSetForExercise, type PersonalRecord } from './workout-log.ts'

interface Holder {
  orm: number
  /** Null when the holder is the trainee who just trained. */
  name: string | null
}

/** A teammate's best in an exercise. */
export interface MatesRecord {
  exercise: string
  orm: number
  name: string
}

/**
 * Returns the messages in the order of the workout. Compares each record with the best before this workout, from the
 * trainee's history and the teammates' sets. On a tie, the trainee counts as the previous holder.
 */
export function teamRecords(
  name: string,
  records: readonly PersonalRecord[],
  exercises: readonly LoggedExercise[],
  history: readonly { exercises?: unknown }[],
  mates: readonly MatesRecord[],
): string[] {
  const bests = previousBests(history, mates)
  return records.flatMap(({ exercise, orm }) => {
    const best = getBestSetForExercise(exercises, exercise)
    const previous = bests.get(recordExerciseName(exercise, TRAINEE_EXERCISES))
    if (!best || (previous && orm <= previous.orm)) return []
    const { weight, reps } = best.set
    const lifted = `${weight} ק"ג × ${Number(reps) === 1 ? 'חזרה אחת' : `${reps} חזרות`} • 1RM: ${orm} ק"ג 💪`
    return [[...headline(name, exercise, previous), lifted].join('\n')]
  })
}

function headline(name: string, exercise: string, previous: Holder | undefined): string[] {
  if (!previous) return [`🏆 @${name} פתח שיא נבחרת חדש ב${exercise}!`]
  if (previous.name === null) return [`🏆 @${name} חיזק את שיאו ב${exercise}!`]
  return [`🏆 @${name} הוא האלוף החדש ב${exercise}!`, `שבר את השיא הקודם שהחזיק @${previous.name}`]
}

function previousBests(
  history: readonly { exercises?: unknown }[],
  mates: readonly MatesRecord[],
): Map<string, Holder> {
  const bests = new Map<string, Holder>()
  const offer = (exercise: string, holder: Holder) => {
    const key = recordExerciseName(exercise, TRAINEE_EXERCISES)
    if (holder.orm > (bests.get(key)?.orm ?? 0)) bests.set(key, holder)
  }
  for (const log of history)
    for (const { name, sets } of readExercises(log.exercises))
      for (const { weight, reps } of sets) offer(name, { orm: oneRepMax(weight, reps), name: null })
  for (const { exercise, orm, name } of mates) offer(exercise, { orm, name })
  return bests
}
