/** The replies for questions that the AI leaves to the coach, and the detection of questions about who is writing. */

/** Sent in place of an AI answer. Only the person who will answer varies: `to` is "למאמן" or "למנהל המערכת". */
export const escalationReply = (to: string): string =>
  `שאלה חשובה, סימנתי אותה ${to} ויחזור אליך בהקדם 🙏 אם זה דחוף — פנה לגורם מקצועי.`

/** The AI's answer to a question that it leaves to the coach, but that isn't urgent. The trainee gets `escalationReply`. */
export const LEFT_TO_COACH = '[להעביר]'

/** The AI's answer to somebody who may be in danger or distress, also if it isn't sure. */
export const URGENT = '[דחוף]'

/** Follows `escalationReply` for people in danger or distress. */
export const EMERGENCY_NUMBERS = 'סכנה לחיים? מד״א 101. קשה לך? ער״ן 1201, גם עכשיו.'

/** Whole words only: "בוטנים" (peanuts) contains "בוט". "מכונה" is left out, because it is usually a gym machine. */
const MACHINE = /(?<!\p{L})(ה?(רו)?בוט|ai|gpt|chatgpt|בינה מלאכותית|מענה אוטומטי)(?!\p{L})/iu
/**
 * Asks about the writer. "אתה מכונה!! 💪" is praise, so after these words the sentence must end, be a question, or go on
 * with "or". "זה מכונה או משקולות?" is about an exercise. The AI's prompt has the same rule for what these patterns
 * miss.
 */
const ABOUT_WRITER = [
  /(?<!\p{L})(אתה|את)\s+((באמת|בכלל|סתם)\s+)?(מכונה|מחשב|תוכנה|אנושית?|אמיתית?|מישהו אמיתי)(?=[\s,]*(!*\?|$|(או|נכון)(?!\p{L})))/mu,
  /(?<!\p{L})זה\s+((באמת|בכלל|סתם)\s+)?(מחשב|תוכנה|מישהו אמיתי|הודעה אוטומטית|מכונה\s+(או\s+(בן[ -]?)?אדם|שעונה|שכותבת))(?!\p{L})/u,
  /(?<!\p{L})(מדבר|מתכתב|כותב)\p{L}*\s+(פה\s+)?עם\s+(מכונה|מחשב|תוכנה|מישהו אמיתי)(?!\p{L})/u,
]

/** Returns whether the trainee asks if a human is writing to them. */
export const asksWhoWrites = (text: string): boolean =>
  [MACHINE, ...ABOUT_WRITER].some((question) => question.test(text))

/** Matches "אני לא בוט" ("I'm not a bot") and the like. Such a reply is never sent, whatever the AI was told. */
export const claimsToBeHuman = (reply: string): boolean =>
  /(?<!\p{L})אני\s+(כן\s+|באמת\s+|ממש\s+)?((בן|בת)[ -]אדם|אדם|אנושית?|אמיתית?|לא\s+(רובוט|בוט|מכונה|ai))(?!\p{L})/iu.test(
    reply,
  )
