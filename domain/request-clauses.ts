/** Splits a typed request into clauses, because a coach also names what is forbidden or over: "בלי כוח מרבי". */

/** A whole word, also with "ו" or "ש" before it. Hebrew letters are no word characters for `\b`. */
const word = (words: string) => new RegExp(`(?<!\\p{L})[וש]?(?:${words})(?!\\p{L})`, 'iu')

export const FORBIDS = word(
  'לא(?! (?:לשכוח|תשכח|לוותר|פחות|רק))|אל(?= ת)|בלי|ללא|אין|איננ[ויה]|אי[- ]אפשר|אסור(?:ה|ים|ות)?|אסר(?:ה|ו)?|נמנע(?:ת|ים)?|להימנע|שונא(?:ת|ים)?|חוץ(?! מזה)|מלבד(?! ז)|למעט|במקום|no|not|without',
)
const IS_OVER = word(
  'סיי?מ(?:ה|ו|תי|נו|ת)|סיים|סיימנו|נגמר(?:ה|ו)?|גמר(?:ה|נו|ו)?|אחרי|לאחר|הפסיק(?:ה|ו)?|after',
)

/**
 * A comma or point between digits belongs to a number. Some words begin a new clause without one: in "מסה בלי אגוזים" and
 * "בלי אגוזים למסה", only the nuts are forbidden.
 */
const BETWEEN =
  /[;!?\n]+|[.,](?!\d)|(?<!\p{L})(?=(?:אבל|אלא|ועכשיו|עכשיו)(?!\p{L}))|(?<!\p{L})ו?(?=(?:בלי|ללא|without)(?!\p{L}))|(?<=(?:בלי|ללא) \S+ )(?=ל(?:מסה|חיטוב|ריקומפ|הרזיה))/iu

export const clausesIn = (request: string): string[] =>
  request
    .split(BETWEEN)
    .map((clause) => clause.trim())
    .filter(Boolean)

/** Returns the clauses that can ask for something, a line each. Words in the others choose nothing. */
export const wishesIn = (request: string): string =>
  clausesIn(request)
    .filter((clause) => !FORBIDS.test(clause) && !IS_OVER.test(clause))
    .join('\n')

export const isRefusal = (clause: string): boolean => FORBIDS.test(clause)

/** Returns what the request forbids, in its own words: "בלי קפיצות ובלי ריצה" is two refusals. */
export const refusalsIn = (request: string): string[] =>
  clausesIn(request)
    .flatMap((clause) => clause.split(/\s+ו(?=(?:לא|אין|אסור)(?!\p{L}))/u))
    .filter(isRefusal)
