/** Three menus as a coach writes them, in grams of foods from the food file. */

/** A food, its grams, and the foods that may replace it. */
type Portion = [food: string, grams: number, ...alternatives: string[]]

/**
 * A meal before it is fitted to a trainee. The grams only set proportions: `scaled` in
 * nutrition.ts multiplies all portions of a menu by one factor, so the same menu serves trainees
 * with different needs. Each food name, alternatives included, must be one that the food file
 * knows, or scaling stops with an error. Without `training`, the meal is stored for any day.
 */
export interface WrittenMeal {
  name: string
  kind: 'breakfast' | 'snack' | 'pre' | 'lunch' | 'post' | 'dinner' | 'night'
  /** The meal is only for days with a workout. */
  training?: true
  /**
   * Only these portions count when the calories of a menu are added up; those in `or` and the
   * alternatives don't. Alternatives have no grams of their own: whole wheat bread at 60 grams
   * with two other breads after it means one portion of 60 grams and two names to swap it for.
   */
  food: Portion[]
  /** A whole other meal that may replace this one. */
  or?: Portion[]
}

/** About 1,700 calories. */
const light: WrittenMeal[] = [
  {
    name: 'ארוחת בוקר',
    kind: 'breakfast',
    food: [
      ['ביצה שלמה', 110],
      ['גבינה לבנה 5%', 60],
      ['לחם מלא', 60, 'לחם שיפון', 'לחם קל מלא'],
      ['סלט ירקות', 150],
    ],
    or: [
      ['יוגורט יווני 2%', 200],
      ['שיבולת שועל', 40],
      ['בננה', 100],
    ],
  },
  {
    name: 'ביניים',
    kind: 'snack',
    food: [
      ['תפוח עץ', 150, 'אגס', 'בננה'],
      ['שקדים', 20, 'קשיו', 'אגוזי פקאן'],
    ],
  },
  {
    name: 'צהריים',
    kind: 'lunch',
    food: [
      ['חזה עוף צלוי', 150, 'חזה הודו צלוי', 'טונה במים'],
      ['אורז לבן מבושל', 150, 'פסטה מבושלת', 'קינואה מבושלת'],
      ['ברוקולי מבושל', 150],
      ['שמן זית', 5],
    ],
    or: [
      ['סלמון בתנור', 130],
      ['בטטה אפויה', 180],
      ['סלט ירקות', 150],
    ],
  },
  {
    name: 'אחרי אימון',
    kind: 'post',
    food: [
      ['יוגורט יווני 2%', 200],
      ['בננה', 100],
    ],
  },
  {
    name: 'ערב',
    kind: 'dinner',
    food: [
      ['טונה במים', 120],
      ["קוטג' 5%", 100],
      ['לחם מלא', 30],
      ['סלט ירקות', 250],
      ['טחינה גולמית', 15],
    ],
  },
]

/** About 3,100 calories. */
const heavy: WrittenMeal[] = [
  {
    name: 'ארוחת בוקר',
    kind: 'breakfast',
    food: [
      ['שיבולת שועל', 90],
      ['אבקת חלבון ויי', 30],
      ['בננה', 120],
      ['חמאת בוטנים טבעית', 20],
    ],
    or: [
      ['ביצה שלמה', 220],
      ['לחם מלא', 120],
      ['אבוקדו', 60],
      ['סלט ירקות', 150],
    ],
  },
  {
    name: 'ביניים',
    kind: 'snack',
    food: [
      ["קוטג' 5%", 150],
      ['פריכיות אורז', 40],
      ['תפוח עץ', 150],
    ],
  },
  {
    name: 'צהריים',
    kind: 'lunch',
    food: [
      ['חזה עוף צלוי', 180, 'חזה הודו צלוי', 'סטייק פרגית צלוי'],
      ['אורז לבן מבושל', 350, 'פסטה מבושלת', 'בטטה אפויה'],
      ['סלט ירקות', 150],
      ['שמן זית', 10],
    ],
  },
  {
    name: 'אחרי אימון',
    kind: 'post',
    training: true,
    food: [
      ['אבקת חלבון ויי', 30],
      ['בננה', 150],
    ],
  },
  {
    name: 'ערב',
    kind: 'dinner',
    food: [
      ['בקר טחון 5%', 170],
      ['פסטה מבושלת', 300],
      ['ברוקולי מבושל', 150],
    ],
    or: [
      ['סלמון בתנור', 180],
      ['בטטה אפויה', 350],
      ['סלט ירקות', 150],
    ],
  },
  {
    name: 'לפני השינה',
    kind: 'night',
    food: [
      ['יוגורט יווני 2%', 250],
      ['שקדים', 20],
    ],
  },
]

/** About 1,900 calories, without meat. */
const green: WrittenMeal[] = [
  {
    name: 'ארוחת בוקר',
    kind: 'breakfast',
    food: [
      ['שיבולת שועל', 50],
      ['יוגורט יווני 2%', 200],
      ['בננה', 100],
    ],
  },
  {
    name: 'ביניים',
    kind: 'snack',
    food: [
      ['פריכיות אורז', 25],
      ['חמאת בוטנים טבעית', 20],
    ],
  },
  {
    name: 'צהריים',
    kind: 'lunch',
    food: [
      ['טופו', 180],
      ['אורז לבן מבושל', 180],
      ['ברוקולי מבושל', 150],
      ['שמן זית', 5],
    ],
  },
  {
    name: 'ערב',
    kind: 'dinner',
    food: [
      ['עדשים מבושלות', 200],
      ['ביצה שלמה', 110],
      ['לחם מלא', 60],
      ['סלט ירקות', 200],
      ['טחינה גולמית', 15],
    ],
  },
]

/**
 * The keys are the values that `eats` in nutrition.ts may use, so renaming one is a type error
 * there until it is changed too. Many trainees share each menu. That works because scaling builds
 * new meals and leaves these objects as they are.
 */
export const menus = { light, heavy, green }
