/**
 * Stands in for the AI that builds training plans: returns the requested number of days, with exercises that the
 * request allows.
 */
import type { Kind } from './request.ts'
import { daysOf, type Exercise, LEGS, PULL, PUSH, type Split, UPPER } from './workouts.ts'

const WEEK: readonly [name: string, split: Split][] = [
  ['PUSH', PUSH],
  ['PULL', PULL],
  ['LEGS', LEGS],
  ['UPPER', UPPER],
  ['LEGS', LEGS],
  ['PULL', PULL],
]
const LETTERS = 'אבגדהו'

/** Reads a heading for each muscle, with its exercises below: "### חזה\nמקבילים, פרפר (פק דק, ישיבה)". */
const exercisesIn = (text: string): Exercise[] =>
  [...text.matchAll(/^### (.+)\n(.+)$/gm)].flatMap(([, muscle, names]) =>
    names!.split(/, (?![^(]*\))/).map((name) => ({ name, muscle: muscle! })),
  )

/** Returns the chosen number of workouts, or else the one in the request, or else the usual one. */
function workoutsIn(text: string): number {
  const chosen = /^(\d) אימונים בשבוע/m.exec(text)
  const asked = /^"[^"]*?(\d) (?:ימים|אימונים)/m.exec(text)
  const usual = /: (\d) אימונים בשבוע/.exec(text)
  return Number((chosen ?? asked ?? usual)?.[1] ?? 3)
}

export const plan: Kind = {
  of: 'plan',
  begins: 'אתה מערכת בניית תוכניות האימון של הפלטפורמה',
  answer({ text, hasFile }) {
    const count = hasFile ? 2 : workoutsIn(text)
    const week = WEEK.slice(0, count)
    const days = daysOf(
      week.map(([, split]) => split),
      exercisesIn(text),
    )
    return week.map(([name, { muscles }], day) => ({
      day: `${hasFile && !day ? 'מתוך הקובץ המצורף — ' : ''}יום ${LETTERS[day]}׳ — ${name}`,
      muscles,
      exercises: days[day]!.map((exercise, index) => ({
        name: exercise,
        sets_reps: index ? '4×12-20' : '5×20/15/12/10/8',
        // Models do this although they were told not to.
        notes: !day && index === 1 ? 'טווח תנועה מלא, סופר-סט עם התרגיל הבא' : '',
        linked_next: false,
      })),
    }))
  },
}
