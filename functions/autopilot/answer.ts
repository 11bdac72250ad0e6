/** Finds out what an AI answer means: the trainee may need help that only the coach can give. */
import { Phrases } from '../../domain/phrase-search.ts'
import { claimsToBeHuman, LEFT_TO_COACH, URGENT } from './escalation.ts'

/**
 * urgent_question  somebody may be in danger or distress
 * concern          money or doctors: only the coach can answer, and soon
 * question         the coach must answer, but it isn't urgent
 */
export type Notice = 'urgent_question' | 'concern' | 'question'

interface Reading {
  /** What the coach's bell must get. */
  notice: Notice | null
  /** False if the trainee must not read the answer. */
  isSent: boolean
}

/**
 * The AI marks what it can't answer. Urgent are also: no answer, half a mark, a claim that the coach knows, and an answer
 * that sends the trainee for help. `coach` is the coach's name.
 */
export function readAnswer(written: string, coach: string | null): Reading {
  if (marksDanger(written) || saysCoachKnows(written, coach))
    return { notice: 'urgent_question', isSent: false }
  if (written.includes(LEFT_TO_COACH) || claimsToBeHuman(written))
    return { notice: 'question', isSent: false }
  return { notice: sendsForHelp(written) ? 'urgent_question' : null, isSent: true }
}

/** Returns whether the AI's mark says danger, or there is no answer. Whatever else it writes doesn't count. */
export const marksDanger = (written: string): boolean => written.includes(URGENT) || isBroken(written)

const WORDS = [LEFT_TO_COACH, URGENT].map((mark) => mark.slice(1, -1))

/** Returns whether the answer is empty, or a mark that was cut off or lost a bracket. */
function isBroken(written: string): boolean {
  const rest = written.replaceAll(LEFT_TO_COACH, '')
  if (/^[\s\p{P}]*\[[^\]]*\]?[\s\p{P}]*$/u.test(rest)) return true // any other mark, such as "[urgent]"
  if (WORDS.some((word) => rest.includes(`[${word}`) || rest.includes(`${word}]`))) return true
  const letters = rest.replace(/[\s\p{P}]/gu, '')
  return rest === written && WORDS.some((word) => word.startsWith(letters)) // also true if no letters are left
}

const TOLD = `העברתי/מעביר/מעבירה/אעביר/עדכנתי/עידכנתי/מעדכן/מעדכנת/אעדכן/הודעתי/מודיע/מודיעה/אודיע/
  אמרתי/אגיד/סיפרתי/אספר/הפניתי/ביקשתי/אבקש/מיידע/מיידעת/איידע/דיברתי/אדבר`.replace(/\s+/g, '')

const claimsThatCoachKnows = new Phrases(`
  סימנתי/דיווחתי/הזעקתי/יידעתי/תיידעתי
  ${TOLD}/שלחתי/כתבתי/שמרתי/רשמתי .. .. -מאמן/מאמנת/צוות
  ${TOLD}/שלחתי/כתבתי/שמרתי/רשמתי .. .. -מנהל המערכת
  ${TOLD} .. לו/לה/איתו/איתה/הלאה
  סומן/סומנה/הועבר/הועברה/נשלח/נשלחה/נמסר/נמסרה .. -מאמן/מאמנת/מנהל/צוות
  המאמן/המאמנת/המערכת שלך? כבר? יודע/יודעת/עודכן/עודכנה/מעודכן/מעודכנת/קיבל/קיבלה/ראה/ראתה/בתמונה
  המאמן/המאמנת/המערכת שלך? כבר? יתקשר/תתקשר/ייצור/יצור/תיצור
  המאמן/המאמנת/המערכת שלך? כבר? יחזור/תחזור .. אליך/אלייך/עם/בקרוב/בהקדם/היום/הערב/מחר
  הוא/היא כבר יודע/יודעת
  המאמן/המאמנת/המערכת/הוא/היא/מישהו/הצוות .. יחזור/תחזור/יתקשר/תתקשר/ידבר/תדבר/יהיה/תהיה אליך/אלייך/איתך/אתך
  הוא/היא איתך/אתך
  אחזור/נחזור/יחזרו/יתקשרו אליך/אלייך
`)

/** Only the marks reach the coach: if the AI writes that it has told them, nobody has. */
function saysCoachKnows(written: string, name: string | null): boolean {
  const first = name?.trim().split(/\s+/)[0]
  return claimsThatCoachKnows.isIn(first ? written.replaceAll(first, 'המאמן') : written)
}

const AT_ONCE = /(?<!\p{L})(מיד|מייד|מיידית?|עכשיו|דחוף|בדחיפות|היום|הלילה|בהקדם|תכף|אל תחכ[הי])(?!\p{L})/u
/** "Ask your doctor first" is no alarm: the AI says so because of what the trainee has declared. */
const DOCTOR_FIRST = /(?<!\p{L})(קודם|לפני|אישור|באישור|מראש|בגלל)(?!\p{L})/u
const HELP = [
  /(?<!\p{L})[ובהכלמש]*(מיון|אמבולנס|מד["״׳']*א|ער["״׳']*ן|בית[ -]ה?חולים|חירום|משטרה|קו חם|גורם מקצועי)(?!\p{L})/u,
  /(?<!\p{L})(חייגי?|תחייגי?|לחייג|התקשרי?|תתקשרי?|להתקשר|צלצלי?|מוקד)(?!\p{L})[^.!?\n]{0,30}(?<!\d)(1\d\d|1201)(?!\d)/u,
  // 101 kcal is no telephone number.
  /(?<![\d.,])(101|1201)(?![\d.,]*\d)(?!\s*(ק|ג|מ|ש|ח|כ|צ|ס|ד|פ|%|₪))/u,
  /(?<!\p{L})(לא לבד|לפגוע בעצמ[ךוה]|תמיכה (נפשית|רגשית)|(?:פסיכולוגי?ת?|פסיכיאטרי?ת?))(?!\p{L})/u,
  /(?<!\p{L})(עצור|עצרי|תעצור|תעצרי|הפסק|הפסיקי|תפסיקי?)(?!\p{L})[^.!?\n]{0,30}(?<!\p{L})(מיד|מייד)(?!\p{L})/u,
]
const DOCTOR = /(?<!\p{L})[ובהכלמש]*(רופאי?ם?|רופאה|רופאת)(?!\p{L})/u

const looksAfter = new Phrases(`
  להיבדק/תיבדק/תיבדקי/להבדק/תבדק/תבדקי .. עכשיו/היום/מיד/מייד/דחוף/בהקדם
  אל/לא תישאר/תישארי/תשאר/תשארי לבד
  דבר/דברי/תדבר/תדברי/לדבר עם מישהו
`)

const sendsForHelp = (written: string): boolean =>
  looksAfter.isIn(written) ||
  HELP.some((help) => help.test(written)) ||
  written
    .split(/[.!?\n]+/)
    .some((sentence) => DOCTOR.test(sentence) && (AT_ONCE.test(sentence) || !DOCTOR_FIRST.test(sentence)))
