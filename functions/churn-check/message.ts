/** Drafts a message for the coach to send to a trainee who has drifted away. Without the AI, it is a plain line. */
import { withoutMarks } from '../../domain/emphasis.ts'
import { goalWord } from '../../domain/goal.ts'
import { asData, DATA_RULE } from '../../domain/prompt-data.ts'
import type { Call } from '../function.ts'
import { askAi } from '../jobs/ai.ts'
import { genderLine } from '../jobs/names.ts'

/**
 * The reasons sent along contain day counts, so the rule against them is what keeps numbers that
 * go stale out of the message. The garbled words named here are also mended afterwards by
 * `sanitizeHebrew`, since the model may still write them.
 */
const SYSTEM = `אתה כותב הודעות צ'אט קצרות בשם מאמן כושר ללקוח שנעלם.
- עברית תקנית, מדוברת וטבעית בלבד, רק מילים אמיתיות, בלי מילים מומצאות או משובשות. כותבים "בוא נחזור" ולא "בואנו נחזור", "שמתי לב" ולא "שמנתי לב", "סשן" ולא "סטש".
- 2 עד 3 משפטים, בחום ובגובה העיניים, בלי האשמה ובלי לחץ, עם הצעה אחת קונקרטית לחזרה.
- בלי מספרי ימים: ההודעה נשלחת לפעמים כמה ימים אחרי שנכתבה.
- בלי פתיחה כללית כמו "אני מקווה שהכל בסדר".
- פנה בלשון שמתאימה למין הלקוח.
- החזר רק את ההודעה עצמה.
- ${DATA_RULE}`

interface Away {
  coach: string
  trainee: string
  gender: string | null
  goal: string | null
  /**
   * Finished Hebrew phrases from `scoreClient`, joined with semicolons in the prompt.
   */
  reasons: readonly string[]
  /** From `declaredLines`. */
  declared: string
}

/** Never throws. */
export async function composeMessage(
  call: Pick<Call, 'outside'>,
  { coach, trainee, gender, goal, reasons, declared }: Away,
): Promise<string> {
  // Without a goal, its line is left out rather than sent empty.
  const about = [`המאמן: ${coach}`, `הלקוח: ${trainee}`, ...(goal ? [`המטרה: ${goalWord(goal)}`] : [])]
  const answer = await askAi(call, {
    model: 'claude-haiku-4-5-20251001',
    max_tokens: 200,
    system: declared ? `${SYSTEM}\n\n${declared}` : SYSTEM,
    messages: [
      {
        role: 'user',
        content: `${asData(...about)}\n${genderLine(gender)}מה שקרה: ${reasons.join('; ')}.\nנסח את ההודעה.`,
      },
    ],
  }).catch(() => null)
  // A failed call has become null, and an answer of nothing but spaces is trimmed to an empty
  // string, so both end in the plain message.
  return sanitizeHebrew(withoutMarks(answer?.text ?? '')) || plainMessage(trainee)
}

/**
 * Also used directly for alerts beyond a coach's share of AI messages.
 */
export const plainMessage = (trainee: string): string =>
  `היי ${trainee}, שמתי לב שקצת נעלמת 🙂 בוא נחזור למסלול — מה מתאים לך השבוע?`

/** Words that the model garbles, corrected in this order. */
const corrections: readonly (readonly [found: RegExp, right: string])[] = [
  [/בואנו/g, 'בוא'],
  [/שמנתי/g, 'שמתי'],
  [/סטש(?![א-ת])/g, 'סשן'],
  [/נחזורה/g, 'נחזור'],
  [/[ \t]{2,}/g, ' '],
]

/**
 * Each correction works on the result of the one before. The trim comes last, so that a blank text
 * turns out empty, which `composeMessage` relies on.
 */
export const sanitizeHebrew = (text: string): string =>
  corrections.reduce((mended, [found, right]) => mended.replace(found, right), text).trim()
