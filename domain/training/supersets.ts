/** Supersets: an exercise with `linked_next` is done together with the next exercise of the day. */

interface Linked {
  linked_next?: boolean | null
}

export const MAX_GROUP = 3

const joinsNext = (exercises: readonly Linked[], index: number) =>
  index >= 0 && index < exercises.length - 1 && !!exercises[index]!.linked_next

/** Splits the day's exercises into supersets. An exercise without links forms a group of its own. */
export function supersetGroups<E extends Linked>(
  exercises: readonly E[],
): { start: number; exercises: E[] }[] {
  const groups: { start: number; exercises: E[] }[] = []
  exercises.forEach((exercise, i) => {
    if (joinsNext(exercises, i - 1)) groups.at(-1)!.exercises.push(exercise)
    else groups.push({ start: i, exercises: [exercise] })
  })
  return groups
}

/** Tells whether the exercise can be linked to the next one within `MAX_GROUP`. Unlinking is always allowed. */
export function mayLink(exercises: readonly Linked[], index: number): boolean {
  let first = index
  while (joinsNext(exercises, first - 1)) first--
  let last = index + 1
  while (joinsNext(exercises, last)) last++
  return index < exercises.length - 1 && last - first + 1 <= MAX_GROUP
}

/**
 * Swaps an exercise with the one before or after it. Both keep their links, except a link that would now make a group
 * larger than `MAX_GROUP`.
 */
export function withMoved<E extends Linked>(exercises: E[], index: number, by: -1 | 1): E[] {
  const to = index + by
  if (!exercises[index] || !exercises[to]) return exercises
  const moved = exercises.with(index, exercises[to]).with(to, exercises[index])
  const first = Math.min(index, to)
  for (const link of [first + 1, first, first - 1])
    if (joinsNext(moved, link) && !mayLink(moved, link)) moved[link] = { ...moved[link]!, linked_next: false }
  return moved
}

/**
 * Removes an exercise. If it was the last of its group, the exercise before it loses its link, which would otherwise
 * connect it to the next, unrelated exercise.
 */
export function withoutExercise<E extends Linked>(exercises: readonly E[], index: number): E[] {
  const endedGroup = joinsNext(exercises, index - 1) && !joinsNext(exercises, index)
  return exercises
    .map((exercise, i) => (endedGroup && i === index - 1 ? { ...exercise, linked_next: false } : exercise))
    .filter((_, i) => i !== index)
}

/** Undoes a removal. The exercise gets back its index and links from `before`. */
export function withExerciseBack<E extends Linked>(
  exercises: readonly E[],
  before: readonly E[],
  index: number,
): E[] {
  const wasJoined = joinsNext(before, index - 1)
  return exercises
    .map((exercise, i) => (wasJoined && i === index - 1 ? { ...exercise, linked_next: true } : exercise))
    .toSpliced(index, 0, before[index]!)
}

/** Adds an exercise at the end. Removes a leftover link of the last exercise, which would connect it to the new one. */
export const withNewExercise = <E extends Linked>(exercises: readonly E[], added: E): E[] => [
  ...exercises.map((exercise, i) =>
    i === exercises.length - 1 && exercise.linked_next ? { ...exercise, linked_next: false } : exercise,
  ),
  added,
]

export const SUPERSET = /סופר[ -]?סט|טריפל[ -]?סט|super ?set|tri ?set/i

/** Ends groups that the AI made longer than `MAX_GROUP`. Changes the exercises in place. */
export function cutLongGroups(exercises: Linked[]): void {
  let run = 0
  for (const exercise of exercises) {
    run = exercise.linked_next ? run + 1 : 0
    if (run < MAX_GROUP) continue
    exercise.linked_next = false
    run = 0
  }
}
