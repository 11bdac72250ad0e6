/** Finds out what an AI answer means: the trainee may need help that only the coach can give. */
import { claimsToBeHuman, LEFT_TO_COACH, URGENT } from './escalation.ts'

export type Notice = 'urgent_question' | 'question'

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
  if (written.includes(URGENT) || isBroken(written) || saysCoachKnows(written, coach))
    return { notice: 'urgent_question', isSent: false }
  if (written.includes(LEFT_TO_COACH) || claimsToBeHuman(written))
    return { notice: 'question', isSent: false }
  return { notice: sendsForHelp(written) ? 'urgent_question' : null, isSent: true }
}

const WORDS = [LEFT_TO_COACH, URGENT].map((mark) => mark.slice(1, -1))

/** Returns whether the answer is empty, or a mark that was cut off or lost a bracket. */
function isBroken(written: string): boolean {
  const rest = written.replaceAll(LEFT_TO_COACH, '')
  if (WORDS.some((word) => rest.includes(`[${word}`) || rest.includes(`${word}]`))) return true
  const letters = rest.replace(/[\s\p{P}]/gu, '')
  return rest === written && WORDS.some((word) => word.startsWith(letters)) // also true if no letters are left
}

/** Only the marks reach the coach: if the AI writes that it has told them, nobody has. */
function saysCoachKnows(written: string, name: string | null): boolean {
  const first = name?.trim().split(/\s+/)[0]
  const text = first ? written.replaceAll(first, 'המאמן') : written
  return [
    /(?<!\p{L})(סימנתי|דיווחתי|הזעקתי)(?!\p{L})/u,
    /(?<!\p{L})(העברתי|עדכנתי|עידכנתי|הודעתי|אמרתי|סיפרתי|שלחתי|כתבתי|יידעתי|הפניתי|[אמ]עביר|[אמ]עדכן|[אמ]ודיע)(?!\p{L})[^.!?\n]{0,40}(מאמן|מאמנת|מנהל המערכת)(?!\p{L})/u,
    /(?<!\p{L})(סומנה?|הועברה?|נשלחה?|נמסרה?)(?!\p{L})[^.!?\n]{0,20}(מאמן|מאמנת|מנהל המערכת)(?!\p{L})/u,
    /(המאמן|המאמנת|מנהל המערכת) (כבר )?(יודעת?|עודכנה?|מעודכנת?|קיבלה?|ראה|ראתה|[ית]חזור|[ית]תקשר|[ית]יצור)(?!\p{L})/u,
  ].some((claim) => claim.test(text))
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

const sendsForHelp = (written: string): boolean =>
  HELP.some((help) => help.test(written)) ||
  written
    .split(/[.!?\n]+/)
    .some((sentence) => DOCTOR.test(sentence) && (AT_ONCE.test(sentence) || !DOCTOR_FIRST.test(sentence)))
