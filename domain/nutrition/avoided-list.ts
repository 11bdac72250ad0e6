/**
 * The list of what a trainee doesn't eat. An entry is a word, with the reason in brackets if the food would harm them:
 * "אגוזים (אלרגיה)", "קוטג'".
 */

/** "דגים (חוץ מטונה)" has no reason. */
const ENTRY = /^(.*\S)\s*\((?!חוץ|מלבד|למעט|פרט)([^()]*)\)$/s

export const wordOf = (entry: string): string => ENTRY.exec(entry)?.[1] ?? entry
export const reasonOf = (entry: string): string => ENTRY.exec(entry)?.[2] ?? ''

/** Usual spellings: "צלייאק", "צילאק" and "סליאק", "G-6-PD" and "ג'י 6 פי די" */
export const CELIAC = '(?:צי?לי*אק|סליאק)'
export const G6PD = `(?:g[- ]?6[- ]?pd|ג['׳]?י[- ]?(?:6|שש|סיקס)[- ]?פי[- ]?די|פא?ביזם)`

/** Not "לא אלרגיה, פשוט לא אוהב". */
const HARMS = new RegExp(
  `(?<!(?:לא|ללא|בלי|אין) )(?:אלרגי|אנפילק|רגיש|סבילות|${CELIAC}|${G6PD}|(?<!\\p{L})ב?הי?ריון|רפואי)`,
  'iu',
)

/** Whether the food would harm the trainee. The AI's menus never hold such foods. */
export const isHarmful = (entry: string): boolean => HARMS.test(reasonOf(entry))

/** Adds entries to a list. An entry with a harmful reason replaces the same word without one. */
export function allAvoided(known: readonly string[], also: readonly string[]): string[] {
  const byWord = new Map<string, string>()
  for (const entry of [...known, ...also]) {
    const before = byWord.get(wordOf(entry))
    if (before === undefined || (isHarmful(entry) && !isHarmful(before))) byWord.set(wordOf(entry), entry)
  }
  return [...byWord.values()]
}
