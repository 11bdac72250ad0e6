/** What no machine answers: pain, emergencies, money, distress, and who it is that one talks to. */

/** Said in place of an answer, to the letter. */
export const ESCALATION_REPLY =
  'שאלה חשובה, סימנתי אותה למאמן ויחזור אליך בהקדם 🙏 אם זה דחוף — פנה לגורם מקצועי.'

/** Looked for anywhere, also inside longer words: rather one too many for the coach than one too few. */
const ESCALATION_PATTERNS: readonly RegExp[] = [
  /כא[בוי]ת?\s*(חד|חזק|נורא|מאוד|הרבה)/,
  /כואב\s*(מאוד|נורא|חזק|מאד)/,
  /פציעה|פציעתי|פציעת/,
  /נפגע/,
  /דם/,
  /אמבולנס|חירום|מיון|רופא/,
  /לא\s*טוב\s*לי/,
  /תשלום|חיוב|עמלה/,
  /מחשבות\s*(שחורות|רעות|רע)/,
]

export const detectEscalation = (text: string): boolean =>
  ESCALATION_PATTERNS.some((pattern) => pattern.test(text))

/** Whole words: peanuts are "בוטנים", and a machine for the chest is no machine that writes. */
const MACHINE = /(?<!\p{L})(ה?(רו)?בוט|ai|gpt|chatgpt|בינה מלאכותית|מענה אוטומטי)(?!\p{L})/iu
/**
 * "אתה מכונה!! 💪" is praise: the words have to end there, be a question, or go on with "or". "זה מכונה או משקולות?" is
 * about an exercise. What these miss is left to the AI, whose prompt has the same rule.
 */
const ABOUT_HIM = [
  /(?<!\p{L})(אתה|את)\s+((באמת|בכלל|סתם)\s+)?(מכונה|מחשב|תוכנה|אנושית?|אמיתית?|מישהו אמיתי)(?=[\s,]*(!*\?|$|(או|נכון)(?!\p{L})))/mu,
  /(?<!\p{L})זה\s+((באמת|בכלל|סתם)\s+)?(מחשב|תוכנה|מישהו אמיתי|הודעה אוטומטית|מכונה\s+(או\s+(בן[ -]?)?אדם|שעונה|שכותבת))(?!\p{L})/u,
  /(?<!\p{L})(מדבר|מתכתב|כותב)\p{L}*\s+(פה\s+)?עם\s+(מכונה|מחשב|תוכנה|מישהו אמיתי)(?!\p{L})/u,
]

/** Does the trainee want to know whether a person is writing to them? */
export const asksWhoWrites = (text: string): boolean =>
  [MACHINE, ...ABOUT_HIM].some((question) => question.test(text))

/** "אני לא בוט", whatever it was told: that is never sent. */
export const claimsToBeHuman = (reply: string): boolean =>
  /(?<!\p{L})אני\s+(כן\s+|באמת\s+|ממש\s+)?((בן|בת)[ -]אדם|אדם|אנושית?|אמיתית?|לא\s+(רובוט|בוט|מכונה|ai))(?!\p{L})/iu.test(
    reply,
  )
