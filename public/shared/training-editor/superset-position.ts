/** The position of an exercise in its day and in its superset. */
import type { Day } from '../../../domain/training/plan.ts'
import { supersetGroups } from '../../../domain/training/supersets.ts'

export interface SupersetPosition {
  isFirst: boolean
  isLast: boolean
  /** Position in the superset, and the number of exercises in it. */
  inGroup: 'alone' | 'first' | 'middle' | 'last'
  groupSize: number
}

export const supersetPositions = ({ exercises }: Day): SupersetPosition[] =>
  supersetGroups(exercises).flatMap((group) =>
    group.exercises.map((_, i): SupersetPosition => {
      const last = group.exercises.length - 1
      return {
        isFirst: group.start + i === 0,
        isLast: group.start + i === exercises.length - 1,
        inGroup: !last ? 'alone' : i === 0 ? 'first' : i === last ? 'last' : 'middle',
        groupSize: group.exercises.length,
      }
    }),
  )
