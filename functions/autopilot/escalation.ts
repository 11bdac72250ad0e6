/** Detects what the AI must not answer: pain, emergencies, money, distress, and questions about who is writing. */

/** Sent in place of an AI answer. Only the person who will answer varies: `to` is "למאמן" or "למנהל המערכת". */
export const escalationReply = (to: string): string =>
  `שאלה חשובה, סימנתי אותה ${to} ויחזור אליך בהקדם 🙏 אם זה דחוף — פנה לגורם מקצועי.`

/** The AI's answer to a question that it leaves to the coach, but that isn't urgent. The trainee gets `escalationReply`. */
export const LEFT_TO_COACH = '[להעביר]'

/**
 * Everyday words that contain the letters of an urgent one: "קודם" (before), "מתקדם" (makes progress) and "נרדם" (falls
 * asleep) contain "דם" (blood), "אדממה" (edamame) "דממ" (bleeds), "דמיון" (imagination) "מיון" (emergency room),
 * "אירופאי" (European) "רופא" (doctor), and "חיובי" (positive) "חיוב" (charge). "חיובים" means charges.
 */
const EVERYDAY =
  /ק[וי]?דם|(?<![א-ת])[ובהכלמש]*(?:ב[נן])?אדם|אי?דממה|רדם|לבדם|נגדם|די?מיון|אירופא|חיובי(?:ת|ים|ות)?(?![א-ת])/g

/** Matched inside longer words too: the coach would rather get one notice too many than miss one. */
const ESCALATION_PATTERNS: readonly RegExp[] = [
  /כא[בוי]ת?\s*(חד|חזק|נורא|מאוד|הרבה)/,
  /כואב(ת|ים|ות)?\s*(לי\s*)?(מאוד|נורא|חזק|מאד)/,
  /(?<!לא\s*)(ממש|מאוד|מאד|נורא)\s*כואב/,
  /פציעה|פציעתי|פציעת/,
  /נפגע/,
  /דם|דמ[םמ]|דימו?[םמ]/,
  /אמבולנס|חירום|מיון|רופא|לגורם מקצועי/,
  /לא\s*טוב\s*לי/,
  /תשלו[םמ]|חיוב|עמלה/,
  /מחשבות\s*(שחורות|רעות|רע)/,
]

/** Returns whether a message is about pain, an injury, an emergency, money or distress. */
export function detectEscalation(text: string): boolean {
  const rest = text.replace(EVERYDAY, '·') // no space: the words around it didn't belong together
  return ESCALATION_PATTERNS.some((pattern) => pattern.test(rest))
}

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
