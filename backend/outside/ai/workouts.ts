/** Builds training days for the stand-in, from the exercises that a request lists and the muscles of each day. */

export interface Exercise {
  name: string
  /** The main muscle group, as named in the list. */
  muscle: string
}

/** What each slot of a day accepts, by muscle and name, because lists divide the muscles in different ways. */
const SLOTS = {
  chest: /^חזה/,
  back: /^גב/,
  shoulders: /^כתפיים/,
  biceps: /^יד קדמית|^ידיים (כפיפת מרפק|פטישים)/,
  triceps: /^יד אחורית|^ידיים (פשיטת מרפק|לחיצה צרפתית)/,
  quads: /^4 ראשי|^רגליים (סקוואט|לחיצת רגל|פשיטת ברכ|האק)/,
  hamstrings: /^המסטרינג|^רגליים (דדליפט|כפיפת ברכ)/,
  glutes: /^ישבן|^רגליים (היפ|גשר|מרחיקים)/,
  calves: /^עגל|^רגליים תאומים/,
} satisfies Record<string, RegExp>
type Slot = keyof typeof SLOTS

export interface Split {
  muscles: string[]
  slots: Slot[]
}

export const PUSH: Split = {
  muscles: ['חזה', 'כתפיים', 'יד אחורית'],
  slots: ['chest', 'chest', 'chest', 'shoulders', 'shoulders', 'triceps', 'triceps'],
}
export const PULL: Split = {
  muscles: ['גב', 'יד קדמית'],
  slots: ['back', 'back', 'back', 'shoulders', 'biceps', 'biceps'],
}
export const LEGS: Split = {
  muscles: ['רגליים', 'ישבן'],
  slots: ['quads', 'quads', 'hamstrings', 'hamstrings', 'glutes', 'calves'],
}
export const UPPER: Split = {
  muscles: ['גב', 'חזה', 'כתפיים', 'ידיים'],
  slots: ['back', 'back', 'chest', 'shoulders', 'biceps', 'triceps'],
}

/** Returns the exercises' names for each day. None is repeated while another one fits. */
export function daysOf(splits: readonly Split[], exercises: readonly Exercise[]): string[][] {
  const used = new Set<string>()
  return splits.map(({ slots }) =>
    slots.flatMap((slot) => {
      const fitting = exercises.filter(({ muscle, name }) => SLOTS[slot].test(`${muscle} ${name}`))
      const { name } = fitting.find((exercise) => !used.has(exercise.name)) ?? fitting[0] ?? {}
      if (name) used.add(name)
      return name ?? []
    }),
  )
}
