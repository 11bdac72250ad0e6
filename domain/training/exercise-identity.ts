/**
 * Maps logged exercise names to one name per exercise, so that records under "bench press" and "לחיצת חזה" are
 * compared. The coach's board and the trainees' boards each use their own table. Never compare names from different
 * tables.
 */
import { highest } from '../highest.ts'
import { onFirstUse, onFirstUseFor } from '../on-first-use.ts'
import { isSameExercise, mainWords } from './exercise-words.ts'

/** Exercise names with their aliases, by muscle group. Keep the order: of equally similar names, the first wins. */
export type ExerciseTable = Readonly<Record<string, Readonly<Record<string, string>>>>

export const COACH_EXERCISES: ExerciseTable = {
  חזה: {
    'לחיצת חזה במשקולות':
      'לחיצת חזה עם משקולות, לחיצת חזה בדאמבלים, חזה משקולות, dumbbell bench press, db bench press',
    'לחיצת חזה במוט חופשי':
      'לחיצת חזה, לחיצת בנץ, bench press, barbell bench press, flat bench press, flat bench, חזה מוט',
    'לחיצת חזה בסמית': 'חזה סמית, smith bench press, smith machine bench press',
    'לחיצת חזה בשיפוע חיובי במוט חופשי':
      'לחיצת חזה בשיפוע, שיפוע חיובי מוט, incline bench press, incline barbell press',
    'לחיצת חזה בשיפוע חיובי בסמית': 'שיפוע חיובי סמית, smith incline press, incline smith press',
    'לחיצת חזה בשיפוע חיובי במשקולות':
      'שיפוע חיובי משקולות, לחיצת חזה בשיפוע בדאמבלים, incline dumbbell press, incline db press',
  },
  '4 ראשי': {
    'סקוואט חופשי': 'סקוואט, סקוואט מוט, סקוואט אחורי, squat, back squat, barbell squat',
    'סקוואט בסמית': 'סקוואט סמית, smith squat, smith machine squat',
    'לחיצת רגליים': 'לג פרס, לחיצת רגליים במכונה, leg press',
    'האק סקוואט': 'האק, סקוואט האק, hack squat',
    'לאנץ בולגרי':
      'בולגרי, בולגרי ארבע ראשי, לאנץ בולגרי גלוטס, לאנץ בולגרי ישבן, bulgarian split squat, split squat, bulgarian squat',
  },
  המסטרינג: {
    'דדליפט קונבנציונלי':
      'דדליפט, דדליפט קלאסי, דדליפט מוט, deadlift, conventional deadlift, barbell deadlift',
    'דדליפט רומני': 'rdl, romanian deadlift, romanian rdl, stiff leg deadlift',
    'דדליפט רומני רגל רגל':
      'דדליפט רגל אחת, דדליפט רומני ברגל אחת, single leg rdl, single leg deadlift, single leg romanian deadlift',
    'היפ טראסט': 'היפ תראסט, הרמת אגן, hip thrust, barbell hip thrust',
  },
  גב: {
    'פולי עליון לגב': 'פולי עליון, משיכת פולי עליון, לאט פולדאון, lat pulldown, lat pull down, pulldown',
    'חתירה במוט חופשי': 'חתירה, חתירה במוט, חתירה מוט, barbell row, bent over row, bent over barbell row',
    'חתירה בסמית': 'חתירה סמית, smith row, smith machine row',
  },
  'יד קדמית': {
    'יד קדמית במוט': 'כפיפת מרפק מוט, כפיפת מרפקים במוט, barbell curl, ez bar curl',
    'יד קדמית בדאמבלים': 'כפיפת מרפק דאמבלים, dumbbell curl, hammer curl, alternating curl',
  },
  'יד אחורית': {
    'לחיצה צרה במוט': 'לחיצה צרה, לחיצת חזה צרה, close grip bench press, close grip bench, close grip press',
    'לחיצה צרה בסמית': 'לחיצה צרה סמית, smith close grip press, smith close grip bench press',
  },
  כתפיים: {
    'לחיצת כתפיים במוט חופשי':
      'לחיצת כתפיים, לחיצה מעל ראש, overhead press, ohp, military press, barbell overhead press, barbell ohp',
    'לחיצת כתפיים בסמית': 'כתפיים סמית, smith shoulder press, smith overhead press',
    'לחיצת כתפיים בדאמבלים':
      'לחיצת כתפיים במשקולות, dumbbell shoulder press, db shoulder press, dumbbell ohp',
    'הרחקת כתפיים': 'הרחקות, הרחקה לצדדים, הרחקות לצדדים, lateral raise, side raise, dumbbell lateral raise',
  },
}

/** Uses the names of the exercise library. */
export const TRAINEE_EXERCISES: ExerciseTable = {
  חזה: {
    'לחיצת חזה בשכיבה עם מוט':
      'לחיצת חזה במוט, לחיצת חזה, לחיצת בנץ, bench press, barbell bench press, flat bench press, flat bench, חזה מוט, לחיצת חזה במוט חופשי',
    'לחיצת חזה בשכיבה עם משקולות':
      'לחיצת חזה במשקולות, לחיצת חזה עם משקולות, לחיצת חזה בדאמבלים, dumbbell bench press, db bench press',
    'לחיצת חזה בשיפוע חיובי עם מוט':
      'לחיצת חזה בשיפוע חיובי במוט חופשי, לחיצת חזה בשיפוע, incline bench press, incline barbell press',
    'לחיצת חזה בשיפוע חיובי עם משקולות':
      'לחיצת חזה בשיפוע חיובי במשקולות, לחיצת חזה בשיפוע בדאמבלים, incline dumbbell press, incline db press',
    'לחיצת חזה בשיפוע שלילי עם מוט': 'לחיצת חזה בשיפוע שלילי, decline bench press, decline barbell press',
    "לחיצת חזה בסמית' מאשין": 'לחיצת חזה בסמית, smith bench press, smith machine bench press',
    'לחיצת חזה בשיפוע חיובי בסמית משין':
      'לחיצת חזה בשיפוע חיובי בסמית, smith incline press, incline smith press',
    מקבילים: 'dips, parallel bar dips, chest dips',
    'מקבילים עם משקל': 'מקבילים בתוספת משקל, weighted dips, weighted chest dips',
  },
  גב: {
    'חתירה בכיפוף עם משקולות':
      'חתירה במוט חופשי, חתירה, חתירה במוט, חתירה בהטיה, barbell row, bent over row, bent over dumbbell row',
    'חתירה עם משקולות יד':
      'חתירה ביד אחת, חתירה ביד אחת עם משקולת, one arm row, one arm dumbbell row, dumbbell row, db row',
    'משיכת פולי עליון באחיזה רחבה - פרונציה':
      'פולי עליון לגב, פולי עליון, משיכת פולי עליון, לאט פולדאון, lat pulldown, wide grip lat pulldown',
    'משיכת פולי עליון באחיזה צרה - סופינציה':
      'פולי עליון באחיזה צרה, פולי עליון באחיזה הפוכה, close grip lat pulldown, reverse grip lat pulldown',
    'עליות מתח Chin Up': 'מתח, chin up, pull up, pullup, chinup',
    'עליות Chin Up עם משקל': 'מתח עם משקל, weighted pull up, weighted chin up',
    'חתירה עם כבל בישיבה': 'חתירה בכבל, פולי תחתון, חתירה בפולי תחתון, seated cable row, cable row',
    'ראק פול (Rack Pull)': 'ראק פול, rack pull',
  },
  כתפיים: {
    'לחיצת כתפיים בעמידה עם מוט':
      'לחיצת כתפיים במוט חופשי, לחיצת כתפיים, לחיצה מעל ראש, overhead press, ohp, military press, barbell ohp',
    'לחיצת כתפיים בישיבה עם מוט': 'לחיצת כתפיים בישיבה, seated barbell press, seated military press',
    'לחיצת כתפיים מעל הראש בעמידה עם משקולות':
      'לחיצת כתפיים בדאמבלים, לחיצת כתפיים במשקולות, dumbbell shoulder press, db shoulder press',
    "לחיצת כתפיים בסמית' מאשין": 'לחיצת כתפיים בסמית, smith shoulder press, smith machine shoulder press',
    'לחיצת כתפיים (ארנולד)': 'ארנולד, ארנולד פרס, לחיצת ארנולד, arnold press',
  },
  'יד אחורית': {
    'לחיצת חזה באחיזה צרה עם מוט':
      'לחיצה צרה במוט, לחיצה צרה, לחיצת חזה באחיזה צרה, close grip bench press, close grip bench',
    'דיפס (מקבילים)': 'דיפס, dips triceps, tricep dips, parallel dips',
    'דיפס (מקבילים) עם משקל': 'דיפס עם משקל, weighted tricep dips',
    'פשיטת מרפקים בפולי עליון':
      'פשיטת מרפקים, פשיטת מרפקים בכבל, tricep pushdown, triceps pushdown, cable pushdown',
    'פשיטת מרפקים עם חבל בפולי עליון': 'פשיטת מרפקים עם חבל, פשיטת מרפקים בכבל עם חבל, rope pushdown',
  },
  'ארבע ראשי': {
    'סקוואט עם מוט על הגב': 'סקוואט חופשי, סקוואט, סקוואט חופשי עם מוט, squat, back squat, barbell squat',
    'סקוואט בסמית משין': 'סקוואט בסמית, smith squat, smith machine squat',
    'האק סקוואט': 'האק, hack squat',
    'לחיצת רגליים במכונה': 'לחיצת רגליים, לג פרס, leg press',
    'ספליט סקוואט בולגרי':
      'בולגרי, לאנץ בולגרי, bulgarian split squat, bulgarian squat, split squat, ספליט בולגרי',
    'ספליט סקוואט': 'ספליט, split squat, לאנץ',
    'גובלט סקוואט': 'גובלט, סקוואט גובלט, goblet squat',
  },
  המסטרינג: {
    'דדליפט קלאסי': 'דדליפט קונבנציונלי, דדליפט, deadlift, conventional deadlift, barbell deadlift',
    'דדליפט רומני': 'רומני, rdl, romanian deadlift',
    'סומו דדפליט': 'סומו, דדליפט סומו, סומו דדליפט, sumo deadlift',
    'סטיף לג דדליפט': 'סטיף, stiff leg deadlift, straight leg deadlift',
    'דדליפט עם רגל אחת':
      'דדליפט רומני רגל רגל, דדליפט רגל אחת, דדליפט רומני ברגל אחת, single leg deadlift, single leg rdl',
    'גוד מורנינג': 'גודמורנינג, good morning',
  },
  ישבן: {
    'היפ טראסט עם מוט': 'היפ טראסט, היפ תראסט, hip thrust, barbell hip thrust',
    'היפ טראסט עם קטלבל': 'היפ תראסט עם קטלבל, kettlebell hip thrust',
    'היפ טראסט במכונה': 'היפ תראסט במכונה, hip thrust machine, machine hip thrust',
    'היפ טראסט על רגל אחת עם משקולת': 'היפ טראסט רגל אחת, היפ תראסט ברגל אחת, single leg hip thrust',
  },
}

/** Returns the table's name for an exercise, or `name` itself when no name in the table is similar. */
export function recordExerciseName(name: string, table: ExerciseTable): string {
  const { aliases, answers } = namesOf(table)
  let answer = answers.get(name)
  if (answer === undefined) {
    answer = aliases.get(normalName(name)) ?? nearest(name, table)
    if (answer === name && table === TRAINEE_EXERCISES) answer = libraryName(mainWords(name)) ?? name
    answers.set(name, answer)
  }
  return answer
}

/** Returns the library's name for an exercise if the trainees' table has its main words: "לחיצת חזה עם מוט", "squat". */
export const libraryName = (main: readonly string[]): string | undefined =>
  namesOf(TRAINEE_EXERCISES).byWords.get(main.join(' '))

/** All names in both tables. */
export const knownExerciseNames = onFirstUse(() =>
  [COACH_EXERCISES, TRAINEE_EXERCISES]
    .flatMap((table) => Object.values(table).flatMap((group) => Object.entries(group)))
    .flatMap(([name, others]) => [name, ...others.split(', ')]),
)

/** Returns `recordExerciseName` for one table, for functions that take a name rule. */
export const namesBy =
  (table: ExerciseTable) =>
  (name: string): string =>
    recordExerciseName(name, table)

/** Exercises with a fixed group, whatever group the library has for them. */
const FIXED_GROUPS = new Map([['לאנץ בולגרי', '4 ראשי']])

/** Two names for the same muscle group. Each table uses one of them. */
const QUADRICEPS = ['4 ראשי', 'ארבע ראשי']

/** Returns the group under which the table's board lists an exercise. */
export function recordGroup(name: string, muscleGroup: string, table: ExerciseTable): string {
  const group = FIXED_GROUPS.get(name) ?? muscleGroup
  return QUADRICEPS.includes(group) ? QUADRICEPS.find((word) => word in table)! : group
}

/** Normalises a name. Ignores letter case and quote marks, and treats hyphens and underscores as spaces. */
const normalName = (text: string) =>
  text
    .toLowerCase()
    .replace(/['"״׳]/g, '')
    .replace(/[\s_-]+/g, ' ')
    .trim()

const wordsOf = (text: string) => new Set(normalName(text).split(' ').filter(Boolean))

/** Returns the number of shared words divided by the longer name's word count, from 0 to 1. */
function similarity(a: ReadonlySet<string>, b: ReadonlySet<string>): number {
  const shared = [...a].filter((word) => b.has(word)).length
  return shared / Math.max(a.size, b.size, 1)
}

const LEAST_SIMILARITY = 0.5

/**
 * Finds the most similar name. In what trainees and their team see, it must be the same exercise: a leg press can't beat a
 * record in the chest press. The coach's table has short names of its own, and needs the looser rule.
 */
function nearest(name: string, table: ExerciseTable): string {
  const words = wordsOf(name)
  const { names } = namesOf(table)
  const same = table === TRAINEE_EXERCISES ? names.filter((known) => isSameExercise(name, known.name)) : names
  const best = highest(same, (known) => similarity(words, known.words))
  return best && best.score >= LEAST_SIMILARITY ? best.item.name : name
}

const namesOf = onFirstUseFor((table: ExerciseTable) => {
  const rows = Object.values(table).flatMap((group) => Object.entries(group))
  const aliases = rows.flatMap(([name, others]) =>
    [name, ...others.split(', ')].map((text) => [text, name] as const),
  )
  return {
    names: rows.map(([name]) => ({ name, words: wordsOf(name) })),
    // When two exercises share an alias, the later one gets it.
    aliases: new Map(aliases.map(([text, name]) => [normalName(text), name])),
    byWords: new Map(aliases.map(([text, name]) => [mainWords(text).join(' '), name])),
    answers: new Map<string, string>(),
  }
})
