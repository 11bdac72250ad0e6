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

const SUPERSET_RE = /סופר[ -]?סט|טריפל[ -]?סט|super ?set|tri ?set/i

interface DayWithNotes {
  exercises?: (Linked & { notes?: string | null })[] | null
}

/**
 * Links exercises whose notes mention a superset, because the AI writes supersets only there. Changes `days` in place
 * and removes the words from the notes. Returns the number of links, counted before groups are cut to `MAX_GROUP`.
 */
export function linkSupersetsFromNotes(days: readonly DayWithNotes[]): number {
  let linked = 0
  for (const { exercises } of days) {
    if (!Array.isArray(exercises)) continue
    for (const exercise of exercises.slice(0, -1)) {
      if (exercise.linked_next || !SUPERSET_RE.test(exercise.notes ?? '')) continue
      exercise.linked_next = true
      exercise.notes = withoutSupersetWords(exercise.notes!)
      linked++
    }
    cutLongGroups(exercises)
  }
  return linked
}

const withoutSupersetWords = (note: string) =>
  note
    .split(/[.,;·|\r\n]/)
    .filter((fragment) => !SUPERSET_RE.test(fragment))
    .join(', ')
    .replace(/\s+/g, ' ')
    .replace(/^[\s,]+|[\s,]+$/g, '')

function cutLongGroups(exercises: Linked[]) {
  let run = 0
  for (const exercise of exercises) {
    run = exercise.linked_next ? run + 1 : 0
    if (run < MAX_GROUP) continue
    exercise.linked_next = false
    run = 0
  }
}
