/** Interprets a line typed to the assistant: a question, a command for one trainee, or the name of one. */

const questions = {
  help: /עזרה|פקודות|מה אתה יודע/,
  revenue: /הכנסה|כמה נכנס|מכירות|כסף שנכנס/,
  debts: /חוב|חייב/,
  risk: /בסיכון|נטיש|סיכון/,
  ending: /מסיים|פג תוקף|תוקף|מסתיים/,
  away: /לא נכנס|לא פעיל|לא נכנסו|לא מחובר/,
  noShows: /היעדרויות|לא הגיע|נו.?שואו|noshow/i,
  count: /כמה לקוחות|לקוחות פעילים|מספר לקוחות|כמה מתאמנים/,
  summary: /סיכום|היום|מצב כללי|דוח/,
}

export type Question = keyof typeof questions

export type Intent =
  | { kind: Question }
  /** `who`: part of the trainee's name or email address. */
  | { kind: 'details'; who: string }
  | { kind: 'unfreeze'; who: string }
  /** `whole`: the name, in case the ל before it belongs to it, as in "ליאור". */
  | { kind: 'reminder'; who: string; whole?: string }
  /** `whole`: the name, in case the number after it belongs to it, as in "דנה 2". */
  | { kind: 'freeze'; who: string; days: number; whole?: string }

export const FREEZE_DAYS = 14

/** The first match wins: "מי מסיים היום" asks who finishes soon, not for today's summary. */
export function intentOf(line: string): Intent {
  const text = line.trim()
  const reminded = text.match(/^(?:שלח\s+)?תזכורת\s+(ל?)\s*(.+)$/)
  if (reminded) {
    const [, to, who] = reminded
    return { kind: 'reminder', who: who!, ...(to && { whole: to + who }) }
  }
  const frozen = text.match(/^הקפא\s+(?:את\s+)?(.+?)(?:\s+(?:ל[-־–]?\s?)?(\d+)(\s*(?:ימים|יום))?)?$/)
  if (frozen) {
    const [, who, days, unit] = frozen
    const whole = days && !unit ? { whole: `${who} ${days}` } : {}
    return { kind: 'freeze', who: who!, days: Number(days ?? FREEZE_DAYS), ...whole }
  }
  const unfrozen = text.match(/^הפשר\s+(?:את\s+)?(.+)$/)
  if (unfrozen) return { kind: 'unfreeze', who: unfrozen[1]! }
  // A name may contain a question's word: "חובב" contains "חוב".
  const named = text.match(/^פרטי\s+לקוח\s+(.+)$/)
  if (named) return { kind: 'details', who: named[1]! }
  for (const kind of Object.keys(questions) as Question[]) if (questions[kind].test(text)) return { kind }
  return { kind: 'details', who: text.match(NAMED)?.[1] ?? text }
}

/** Captures the name in "פרטי לקוח דנה" or "מידע על הלקוח דנה": what follows the last of these words. */
const NAMED = /.*(?:פרטי|מידע|כרטיס|לקוח)\s+(?:על\s+)?(?:הלקוח\s+)?(.+)/
