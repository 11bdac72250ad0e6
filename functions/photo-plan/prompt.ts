/** Builds the system prompt: the trainee, the findings, and the rules of the plan. */
import { TECHNIQUE_KEYS } from './answer.ts'
import type { Findings } from './body.ts'

interface Asked {
  /**
   * Changes one line of the prompt here. The limits and the split for women are already applied in
   * `findings` and `days`.
   */
  isWoman: boolean
  /** The goal's key, such as "cut". */
  goal: string
  /** The names of the training days. */
  days: string[]
  /** From `injuryLines` and `declaredLines`. They end the prompt, because they outrank all of it. */
  health: string
  /**
   * Either list may be empty: without weak muscles the prompt calls for a balanced plan, and
   * without notes their line is left out.
   */
  findings: Findings
  /** One line per exercise. */
  library: string[]
}

/**
 * Goes into the user's message after the photos, not into the system prompt. It asks for a bare
 * list because `readPlan` refuses any other structure.
 */
export const ORDER =
  'בנה את התוכנית לפי החוקים. החזר אך ורק מערך JSON תקין (מתחיל ב-[ ונגמר ב-]) — בלי טקסט לפני או אחרי, בלי code fences.'

/**
 * Needs at least one day, because the first one names the day in the example. `splitSkeleton`
 * returns two or more.
 */
export function photoPlanRules({
  isWoman,
  goal,
  days,
  health,
  findings: { weak, notes },
  library,
}: Asked): string {
  // Any goal other than "cut", even an unknown one, gets 6 to 15. Rule 4 and the example's sets
  // both use these numbers, so they can't contradict each other.
  const [least, most] = goal === 'cut' ? [6, 12] : [6, 15]
  const set = (set_type: string) => ({ reps_min: least, reps_max: most, recommended_kg: 0, set_type })
  // Printed as JSON near the end of the prompt. Its keys have to be those that `readPlan` reads,
  // since the AI is told to copy this structure.
  const example = [
    {
      day: days[0],
      muscles: ['חזה', 'כתפיים'],
      exercises: [
        {
          name: '<שם מדויק מהמאגר>',
          sets: [set('warm_up'), set('working'), set('failure')],
          technique: 'none',
          rest_time: 90,
          video_url: '',
          description: '',
          linked_next: false,
        },
      ],
    },
  ]
  // An empty `health` adds nothing, not even its heading.
  return `אתה בונה תוכנית אימונים מקצועית עבור RI Dazededo, מתמונות גוף ומניתוח אנתרופומטרי.

## המתאמן
מין: ${isWoman ? 'אישה' : 'גבר'}
מטרה: ${goal}
ימי אימון בשבוע: ${days.length}

## ניתוח שכבר נעשה
${weak.length ? `נקודות חלשות שצריכות יותר נפח שבועי: ${weak.join(', ')}` : 'אין חריגות מובהקות — תוכנית מאוזנת.'}${notes.length ? `\nהערות: ${notes.join(' ')}` : ''}

נתח את התמונות חזותית (פרופורציות, נקודות חלשות וחזקות) ושלב עם הניתוח.

## חוקים מחייבים
1. מבנה הימים, בדיוק ולפי הסדר: ${days.map((day, i) => `יום ${i + 1}=${day}`).join(' · ')}
2. בכל יום של פלג גוף עליון (Upper) יש בדיוק 6 תרגילים: 2 גב, 1 חזה, 1 כתפיים, 1 יד קדמית, 1 יד אחורית.
3. יותר נפח לנקודות החלשות.
4. טווח החזרות של כל סט: ${least}-${most}, כלומר reps_min ${least} ו-reps_max ${most}.
5. 3 עד 4 סטים לתרגיל: הראשון warm_up, והשאר working או failure.

## מאגר התרגילים — העתק שמות מכאן בלבד, מילה במילה
${library.join('\n')}

## טכניקות
הערכים המותרים ב-technique הם אלה בלבד: ${TECHNIQUE_KEYS.join(', ')}. ברירת המחדל: none.

## התשובה
JSON תקין בלבד, בלי טקסט לפני או אחרי: רשימת ימים במבנה הזה.
${JSON.stringify(example)}${health && `\n\n## לפני הכול — הבריאות של המתאמן\n${health}`}`
}
