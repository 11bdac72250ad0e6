/** A training plan and a menu as the AI would build them, for the stand-in. */

const days = [
  {
    day: 'יום א׳ — PUSH',
    muscles: ['חזה', 'כתפיים', 'יד אחורית'],
    exercises: ['לחיצת חזה במוט', 'לחיצת חזה בשיפוע חיובי', 'הרחקת כתפיים לצדדים', 'פשיטת מרפקים בכבל'],
  },
  {
    day: 'יום ב׳ — PULL',
    muscles: ['גב', 'יד קדמית'],
    exercises: ['פולי עליון', 'חתירה בכבל', 'פייס פול', 'כפיפת מרפקים במוט'],
  },
  {
    day: 'יום ג׳ — LEGS',
    muscles: ['רגליים', 'ישבן'],
    exercises: ['סקוואט', 'לחיצת רגליים', 'כפיפת ברכיים', 'הרמת עקבים'],
  },
]

/**
 * The first exercise gets five sets with falling repetitions, the others four sets. The third is
 * linked to the one after it, so a day needs at least four exercises; all three days have exactly
 * four.
 */
export const planFor = () =>
  days.map(({ exercises, ...day }) => ({
    ...day,
    exercises: exercises.map((name, place) => ({
      name,
      sets_reps: place === 0 ? '5×20/15/12/10/8' : '4×12-20',
      notes: '',
      linked_next: place === 2,
    })),
  }))

/** Here only names of the list in the request are accepted: lines like `סקוואט [רגליים]`. */
export function photoPlanFor(prompt: string) {
  // Leading dashes and bullets are skipped, and a line counts only if it ends with the bracket.
  // Each day takes the next five names: 0-4, 5-9 and 10-14. With 7 names the second day gets two
  // and the third none.
  const names = [...prompt.matchAll(/^[-•\s]*(.+?) \[[^\]]+\]$/gm)].map(([, name]) => name!)
  const set = { reps_min: 8, reps_max: 12, recommended_kg: 0 }
  return days.map(({ day, muscles }, place) => ({
    day,
    muscles,
    exercises: names.slice(place * 5, place * 5 + 5).map((name) => ({
      name,
      sets: ['warm_up', 'working', 'working'].map((set_type) => ({ ...set, set_type })),
      technique: 'none',
      rest_time: 90,
      video_url: '',
      description: '',
      linked_next: false,
    })),
  }))
}

/** Calories, protein, carbohydrates and fat in 100 g. */
const foods = {
  'שיבולת שועל': [379, 13, 67, 6.5],
  'יוגורט יווני 0%': [59, 10, 3.6, 0.4],
  'חזה עוף צלוי': [165, 31, 0, 3.6],
  'אורז לבן מבושל': [130, 2.7, 28, 0.3],
  'שמן זית': [884, 0, 0, 100],
  'טונה במים': [116, 26, 0, 1],
  בטטה: [86, 1.6, 20, 0.1],
  'קוטג׳ 5% שומן': [98, 11, 3.4, 5],
  שקדים: [579, 21, 22, 50],
} satisfies Record<string, number[]>
/**
 * Limits the meals below to foods of the table, so that looking up their values can't miss.
 */
type Food = keyof typeof foods

/**
 * The grams belong to the unscaled day; instead holds a second option for the same meal.
 */
const meals: [meal: string, items: [Food, number][], instead: [Food, number][]][] = [
  [
    'ארוחת בוקר',
    [
      ['שיבולת שועל', 70],
      ['יוגורט יווני 0%', 250],
    ],
    [
      ['קוטג׳ 5% שומן', 200],
      ['שיבולת שועל', 50],
    ],
  ],
  [
    'ארוחת צהריים',
    [
      ['חזה עוף צלוי', 180],
      ['אורז לבן מבושל', 250],
      ['שמן זית', 10],
    ],
    [
      ['טונה במים', 200],
      ['בטטה', 350],
      ['שמן זית', 12],
    ],
  ],
  [
    'ארוחת ערב',
    [
      ['טונה במים', 150],
      ['בטטה', 250],
      ['שמן זית', 10],
    ],
    [
      ['חזה עוף צלוי', 130],
      ['אורז לבן מבושל', 160],
      ['שמן זית', 10],
    ],
  ],
  [
    'לפני השינה',
    [
      ['קוטג׳ 5% שומן', 200],
      ['שקדים', 20],
    ],
    [
      ['יוגורט יווני 0%', 250],
      ['שקדים', 25],
    ],
  ],
]

/** In the size that the request names in `יעדי מאקרו: 2200 קל׳`. */
export function menuFor(prompt: string) {
  // Without a target in the request, the day gets 2000 kcal.
  const wanted = Number(/יעדי מאקרו:\D{0,5}(\d{3,5})/.exec(prompt)?.[1] ?? 2000)
  // The calories of the main options, 1912.4 with these tables. The second options are scaled by
  // the same ratio but don't count here.
  const planned = meals
    .flatMap(([, items]) => items)
    .reduce((sum, [food, grams]) => sum + (foods[food][0]! * grams) / 100, 0)
  const portions = (items: [Food, number][]) =>
    items.map(([food, usual]) => {
      // For 2200 kcal, 70 g of oats become 80.5 and are rounded to 80, a multiple of 5. The values
      // are computed from the rounded grams, so that they agree with the quantity shown: 303.2
      // kcal.
      const grams = Math.round((usual * wanted) / planned / 5) * 5
      const [calories, protein, carbs, fat] = foods[food].map(
        (value) => Math.round((value * grams) / 10) / 10,
      )
      return { food, quantity: `${grams} גרם`, calories, protein, carbs, fat }
    })
  return meals.map(([meal, items, instead]) => ({
    meal,
    day_type: 'any',
    items: portions(items),
    protein_options: ['חזה הודו', 'דג לבן', 'חלבון ביצה'],
    carbs_options: ['תפוח אדמה', 'קינואה', 'פריכיות אורז'],
    fat_options: ['אבוקדו', 'טחינה גולמית', 'אגוזי מלך'],
    ...(/variants/.test(prompt) && { variants: [{ label: 'אופציה 2', items: portions(instead) }] }),
  }))
}
