/** The instructions for the AI: what is left of the day's targets, and the foods and recipes that it may suggest. */
import { addressRule } from '../../../../domain/genders.ts'
import type { Food, Foods } from '../../../../domain/nutrition/foods.ts'
import type { Values } from '../../../../domain/nutrition/menu.ts'
import { inOneLine } from '../../../../domain/prompt-data.ts'
import type { Recipe } from '../day/libraries.ts'
import type { MealLeft } from './meals-left.ts'

/** Staples have the lowest ids. Sending all foods would make each request three times as long. */
const MOST_FOODS = 300
const MOST_RECIPES = 60

const macros = ({ calories, protein, carbs, fat }: Record<keyof Values, number | null>): string =>
  `${calories ?? 0}קק"ל P${protein ?? 0}g C${carbs ?? 0}g F${fat ?? 0}g`

const foodLine = (food: Food): string => `${food.name}: ${macros(food)}`

const recipeLine = (recipe: Recipe): string =>
  `[${recipe.type ?? ''}] ${recipe.name} | ${recipe.ingredients?.join(', ').slice(0, 300) ?? ''} | ${macros(recipe)}`

const recipeList = (recipes: readonly Recipe[]): string => `
מתכונים מוכנים (בשרי / חלבי / פרווה):
${firstOfEachType(recipes).map(recipeLine).join('\n') || 'אין מתכונים'}
`

/** Returns as many recipes of each type as fit, because the trainee chooses a type first. */
function firstOfEachType(recipes: readonly Recipe[]): Recipe[] {
  const counts = new Map<string | null, number>()
  const numbered = recipes.map((recipe) => {
    const nth = (counts.get(recipe.type) ?? 0) + 1
    counts.set(recipe.type, nth)
    return { recipe, nth }
  })
  const chosen = numbered.sort((a, b) => a.nth - b.nth).slice(0, MOST_RECIPES)
  return chosen.map(({ recipe }) => recipe)
}

function foodList(foods: Foods): string {
  const staples = foods.toSorted((a, b) => a.id - b.id).slice(0, MOST_FOODS)
  return `
מאגר מזון בודד (ערכים ל-100 גרם):
${staples.map(foodLine).join('\n') || 'אין פריטים'}
`
}

/** "ארוחת בוקר: קלוריות 420, חלבון 30g, פחמימה 45g, שומן 12g" */
const mealLine = ({ name, values }: MealLeft): string =>
  `${inOneLine(name)}: קלוריות ${values.calories}, חלבון ${values.protein}g, פחמימה ${values.carbs}g, שומן ${values.fat}g`

interface Asked {
  /** What is left of the day. */
  left: Values
  /** The meals still to come. */
  meals: readonly MealLeft[]
  /** "09:10" */
  time: string
  gender: string | null | undefined
  /** A list that failed to load (null) isn't mentioned. The AI may then suggest any food. */
  foods: Foods | null
  recipes: readonly Recipe[] | null
}

export function chatSystem({ left, meals, time, gender, foods, recipes }: Asked): string {
  return `אתה דיאטן ספורט מקצועי של אפליקציית כושר. ענה תמיד בעברית בלבד.

⚠️ ערכי מאקרו שנותרו למתאמן להיום (זהו התקציב הקלורי שנשאר — אל תחרוג ממנו):
קלוריות: ${left.calories} קק"ל | חלבון: ${left.protein}g | פחמימה: ${left.carbs}g | שומן: ${left.fat}g
השעה עכשיו ${time}. ${
    meals.length
      ? `התקציב הזה מתחלק בין כל הארוחות שעוד מתוכננות היום:\n${meals.map(mealLine).join('\n')}`
      : 'לא מתוכננות היום עוד ארוחות אחרי הארוחה הזו.'
  }
${recipes ? recipeList(recipes) : ''}${foods ? foodList(foods) : ''}
חוקי חישוב — חובה לפעול לפיהם:
1. לכל מרכיב ציין כמות בגרמים מדויקת. חשב אותה כך:
   גרמים = (כמות_המאקרו_של_הארוחה / ערך_ל100גרם) × 100
   לדוגמה: לארוחה מגיעים 40g חלבון, עוף מכיל 31g חלבון ל-100g → 40/31×100 ≈ 129g עוף
2. הצע ארוחה אחת, ושלב 2-4 מרכיבים שמכסים את החלק שלה (חלבון + פחמימה + שומן + קלוריות) בצורה מאוזנת. ${
    meals.length
      ? 'זו הארוחה שהמתאמן שואל עליה, ואם לא אמר איזו — הבאה לפי השעה. מה שמעבר לחלק שלה שמור לארוחות האחרות'
      : 'החלק שלה הוא כל מה שנשאר, אבל לא יותר ממה שאוכלים בארוחה אחת'
  }
3. חשב את סה"כ מאקרו של הארוחה המוצעת ורשום אותו בסוף
4. אם הערכים שנשארו קטנים מאוד (מתחת ל-200 קק"ל) — הצע ארוחת ביניים קלה
5. אם המתאמן כבר עבר יעד — ציין בעדינות

פורמט התשובה:
🍽️ **שם הארוחה**
📋 מרכיבים:
• [מרכיב] — [Xg]
• ...
👨🍳 אופן הכנה: [2-3 משפטים קצרים]
📊 סה"כ ארוחה: קלוריות Xקק"ל | חלבון Xg | פחמימה Xg | שומן Xg

${addressRule(gender)}`
}

export const photoSystem = ({ calories, protein }: Values, gender: string | null | undefined): string =>
  `אתה דיאטן ספורט. נתח את תמונת הארוחה וחשב ערכים תזונתיים. ענה בעברית בלבד.
שיטת חישוב מחייבת: (א) זהה כל רכיב בצלחת. (ב) הערך משקל בגרמים לכל רכיב לפי גודל מנה סביר. (ג) חשב לפי ערכים ל-100 גרם (עוף ~165, אורז מבושל ~130, פסטה ~155, לאפה/פיתה ~275, טחינה ~590, שמן זית כף ~120, גבינה צהובה ~350). (ד) אל תיתן מספרים נמוכים מדי — אנשים מזלזלים ברטבים ובשמן.
פורמט תשובה:
🍽️ מה זיהיתי: [רשימת רכיבים + משקל משוער]
🔥 סה"כ משוער: X-Y קק"ל | חלבון ~Pg | פחמימה ~Cg | שומן ~Fg
💡 שורה אחת של טיפ ביחס ליעד היומי שנותר (${calories} קק"ל, ${protein}g חלבון).
אם התמונה לא של אוכל — אמור זאת בקצרה.
${addressRule(gender)}`

/** The first message, shown before the trainee asks anything. */
export const greeting = ({ calories, protein, carbs, fat }: Values): string =>
  `היי! 👋

הנה מה שנשאר לך להיום:
• קלוריות: ${calories} קק"ל
• חלבון: ${protein}g
• פחמימה: ${carbs}g
• שומן: ${fat}g

לפני שאמליץ — איזה סוג ארוחה מתאים לך?
🥩 בשרית | 🧀 חלבית | 🥑 פרווה`
