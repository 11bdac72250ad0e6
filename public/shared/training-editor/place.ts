/** Where an exercise stands in its day, and in the superset that it belongs to. */
import type { Day } from '../../../domain/training/plan.ts'
import { supersetGroups } from '../../../domain/training/supersets.ts'

export interface Place {
  isFirst: boolean
  isLast: boolean
  /** Its place in a superset, and the number of exercises of that. */
  inGroup: 'alone' | 'first' | 'middle' | 'last'
  groupSize: number
}

export const placesOf = ({ exercises }: Day): Place[] =>
  supersetGroups(exercises).flatMap((group) =>
    group.exercises.map((_, i): Place => {
      const last = group.exercises.length - 1
      return {
        isFirst: group.start + i === 0,
        isLast: group.start + i === exercises.length - 1,
        inGroup: !last ? 'alone' : i === 0 ? 'first' : i === last ? 'last' : 'middle',
        groupSize: group.exercises.length,
      }
    }),
  )
