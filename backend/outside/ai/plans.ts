/** Stands in for the AI that builds training plans: from a request, or from body photos, which it can't see. */
import { readUnderstoodPlan } from '../../../domain/training/plan-understood.ts'
import type { Kind } from './request.ts'

interface Exercise {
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
}

const DAYS = {
  PUSH: {
    muscles: ['חזה', 'כתפיים', 'יד אחורית'],
    slots: ['chest', 'chest', 'chest', 'shoulders', 'shoulders', 'triceps', 'triceps'],
  },
  PULL: {
    muscles: ['גב', 'יד קדמית'],
    slots: ['back', 'back', 'back', 'shoulders', 'biceps', 'biceps'],
  },
  LEGS: {
    muscles: ['רגליים', 'ישבן'],
    slots: ['quads', 'quads', 'hamstrings', 'hamstrings', 'glutes', 'calves'],
  },
  UPPER: {
    muscles: ['גב', 'חזה', 'כתפיים', 'ידיים'],
    slots: ['back', 'back', 'chest', 'shoulders', 'biceps', 'triceps'],
  },
} satisfies Record<string, { muscles: string[]; slots: (keyof typeof SLOTS)[] }>
type Day = keyof typeof DAYS

/** Returns the exercises' names for each day. None is repeated while another one fits. */
function exercisesFor(days: readonly Day[], exercises: readonly Exercise[]): string[][] {
  const used = new Set<string>()
  return days.map((day) =>
    DAYS[day].slots.flatMap((slot) => {
      const fitting = exercises.filter(({ muscle, name }) => SLOTS[slot].test(`${muscle} ${name}`))
      const { name } = fitting.find((exercise) => !used.has(exercise.name)) ?? fitting[0] ?? {}
      if (name) used.add(name)
      return name ?? []
    }),
  )
}

const WEEK: readonly Day[] = ['PUSH', 'PULL', 'LEGS', 'UPPER', 'LEGS', 'PULL']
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

const requestIn = (text: string): string => /^## הבקשה\n"(.*?)"\n\n/ms.exec(text)?.[1] ?? ''

/** "תחליף רק את הדדליפט, השאר נשאר" */
const isChange = (text: string): boolean =>
  text.includes('\n- "change"') &&
  /(?:ת?חלי[פף]|תוסי[פף]|תוריד|תורד)י? /.test(requestIn(text)) &&
  !/\d|תוכנית|מסה|חיטוב/.test(requestIn(text))

/** Understands only the words that the product knows, too. */
function understoodIn(text: string, hasFile: boolean): object {
  const { understood } = readUnderstoodPlan([], {
    request: requestIn(text),
    hasPlan: false,
    isForPowerlifting: text.includes('\nPL-1'),
    hasTemplate: text.includes('\n## תבנית ברירת מחדל'),
    hasFile,
  })
  const { isForPowerlifting: powerlifting, isChange: _, ...others } = understood
  return { understood: 'plan', powerlifting, ...others }
}

export const plan: Kind = {
  of: 'plan',
  begins: 'אתה מערכת בניית תוכניות האימון של הפלטפורמה',
  answer({ text, hasFile }) {
    if (isChange(text))
      return [{ understood: 'change', goal: '', powerlifting: false, split: 'method', avoid: [] }]
    const week = WEEK.slice(0, hasFile ? 2 : workoutsIn(text))
    const days = exercisesFor(week, exercisesIn(text)).map((names, day) => ({
      day: `${hasFile && !day ? 'מתוך הקובץ המצורף — ' : ''}יום ${LETTERS[day]}׳ — ${week[day]}`,
      muscles: DAYS[week[day]!].muscles,
      exercises: names.map((name, index) => ({
        name,
        sets_reps: index ? '4×12-20' : '5×20/15/12/10/8',
        notes: index ? '' : 'טווח תנועה מלא',
        linked_next: !day && index === 1,
      })),
    }))
    return [understoodIn(text, hasFile), ...days]
  },
}

/** "סקוואט [4 ראשי/…]" */
const EXERCISE = /^[-•\s]*(.+?) \[([^\]/]*)[^\]]*\]$/gm

export const photoPlan: Kind = {
  of: 'photo-plan',
  // The system text differs for each trainee, so this is how the message begins.
  begins: 'בנה את התוכנית לפי החוקים',
  answer({ system }) {
    const exercises = [...system.matchAll(EXERCISE)].map(([, name = '', muscle = '']) => ({ name, muscle }))
    // "יום 1=Push (דחיפה) · יום 2=רגליים"
    const titles = [...system.matchAll(/יום \d+\s*=\s*([^·\n]+)/g)].map(([, title]) => title!.trim())
    const week = titles.map((title): Day => {
      if (title.includes('רגליים')) return 'LEGS'
      return WEEK.find((day) => title.toUpperCase().startsWith(day)) ?? 'UPPER'
    })
    const [, most] = /6-(1[25])/.exec(system) ?? []
    const set = { reps_min: 6, reps_max: Number(most), recommended_kg: 0 }
    const sets = ['warm_up', 'working', 'working'].map((set_type) => ({ ...set, set_type }))
    return exercisesFor(week, exercises).map((names, day) => ({
      day: titles[day],
      muscles: DAYS[week[day]!].muscles,
      exercises: names.map((name) => ({ name, sets })),
    }))
  },
}
