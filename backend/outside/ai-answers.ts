/**
 * What the AI stand-in answers when nobody told it what to say: short and made up, but in the form that each
 * screen asks for, so that every one of them can be tried without a key.
 */
import { menuFor, photoPlanFor, planFor } from './ai-plans.ts'

const lines = (...all: string[]) => all.join('\n')

/** The first one whose sign stands in the request answers it. */
const answers: [sign: RegExp, answer: (prompt: string) => unknown][] = [
  [/בנה את התוכנית לפי החוקים/, photoPlanFor],
  [/sets_reps/, planFor],
  [/protein_options|day_type/, menuFor],
  [
    /sub_muscle_group/,
    () => [
      {
        name: 'כפיפת מרפקים בכבל',
        muscle_group: 'יד קדמית',
        sub_muscle_group: '',
        equipment: 'כבל',
        difficulty: 'מתחיל',
      },
      {
        name: 'לאנג׳ הליכה',
        muscle_group: 'רגליים',
        sub_muscle_group: '',
        equipment: 'משקולות',
        difficulty: 'ביניים',
      },
    ],
  ],
  [
    /JSON.*category|category.*JSON/s,
    () => [
      { name: 'עדשים שחורות מבושלות', category: 'קטניות', calories: 116, protein: 9, carbs: 20, fat: 0.4 },
      { name: 'קינואה מבושלת', category: 'פחמימות', calories: 120, protein: 4.4, carbs: 21, fat: 1.9 },
    ],
  ],
  [
    /נתח את תמונת הארוחה/,
    () =>
      lines(
        '🍽️ מה זיהיתי: חזה עוף (150 גרם), אורז (200 גרם), סלט עם שמן זית (150 גרם)',
        '🔥 סה"כ משוער: 600-700 קק"ל | חלבון ~52g | פחמימה ~62g | שומן ~17g',
        '💡 נשאר לך מקום לארוחת ערב קלה עם חלבון.',
      ),
  ],
  [
    /אנליסט כושר/,
    () =>
      lines(
        '💪 מה התחזק — לחיצת חזה: מ-60 ל-67.5 ק"ג. סקוואט: מ-80 ל-90 ק"ג.',
        '⚠️ מה תקוע — חתירה: אותו משקל בשלושת האימונים האחרונים.',
        '📈 קצב ומשקל — ירידה של כ-0.4 ק"ג בשבוע, בקצב שמתאים למטרה.',
        '🎯 המלצות: להוסיף סט לחתירה, לשמור על נפח הרגליים, לבדוק שינה בצ׳ק-אין הבא.',
      ),
  ],
  [
    /פיזיותרפיסט/,
    () =>
      lines(
        '🚫 להימנע: לחיצת כתפיים במוט — עומס על המפרק',
        '✅ חלופה בטוחה: הרחקת כתף בכבל, במשקל קל',
        '⚠️ עצור בכל כאב חד.',
        'זו הנחיה כללית. כדאי להתייעץ עם רופא או פיזיותרפיסט.',
      ),
  ],
  [
    /מרכיבים|מתכון/,
    () =>
      lines(
        '🍽️ סלט טונה עם בטטה',
        '📋 מרכיבים:',
        '• טונה במים — 120g',
        '• בטטה אפויה — 200g',
        '• שמן זית — 5g',
        '👨‍🍳 אופן הכנה: אופים את הבטטה, מערבבים עם הטונה והירקות ומתבלים.',
        '📊 סה"כ ארוחה: קלוריות 350קק"ל | חלבון 32g | פחמימה 41g | שומן 6g',
      ),
  ],
]

interface Turn {
  content?: string | { text?: string }[]
}

export function aiAnswer({ system, messages }: Record<string, unknown>) {
  const turns = Array.isArray(messages) ? (messages as Turn[]) : []
  const texts = turns.flatMap(({ content }) =>
    Array.isArray(content) ? content.map(({ text }) => text) : content,
  )
  const prompt = [system, ...texts].filter(Boolean).join('\n')
  const [, answer] = answers.find(([sign]) => sign.test(prompt)) ?? []
  const told = answer
    ? answer(prompt)
    : 'היי! שמתי לב למה שכתבת. בוא נמשיך לפי התוכנית, ונעבור על זה יחד השבוע.'
  const text = typeof told === 'string' ? told : JSON.stringify(told)
  return {
    type: 'message',
    role: 'assistant',
    content: [{ type: 'text', text }],
    stop_reason: 'end_turn',
    usage: { input_tokens: Math.ceil(prompt.length / 3), output_tokens: Math.ceil(text.length / 3) },
  }
}
