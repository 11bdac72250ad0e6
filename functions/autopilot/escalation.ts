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
const ABOUT_HIM =
  /(?<!\p{L})((אתה|את|זה)\s+(באמת|בכלל|סתם)?\s*|(מדבר|מתכתב|כותב)\p{L}*\s+(פה\s+)?עם\s+)(מכונה|מחשב|תוכנה|אנושי|אנושית|אמיתית?|מישהו אמיתי|הודעה אוטומטית)(?!\p{L})/u

/** Does he want to know whether a person writes to him? */
export const asksWhoWrites = (text: string): boolean => MACHINE.test(text) || ABOUT_HIM.test(text)

/** "אני לא בוט", whatever it was told: that is never sent. */
export const claimsToBeHuman = (reply: string): boolean =>
  /(?<!\p{L})אני\s+(כן\s+|באמת\s+|ממש\s+)?((בן|בת)[ -]אדם|אדם|אנושית?|אמיתית?|לא\s+(רובוט|בוט|מכונה|ai))(?!\p{L})/iu.test(
    reply,
  )
