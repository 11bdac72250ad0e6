/** The words for a trainee's goal, in AI prompts and in the requests that people type. */
import { lookUp } from './json.ts'
import { refusalsIn, wishesIn } from './request-clauses.ts'

const GOAL_WORDS: Readonly<Record<string, string>> = {
  cut: 'חיטוב',
  mass: 'מסה',
  recomp: 'ריקומפוזיציה',
  peak_week: 'פייק וויק',
}

/** Returns the word for a stored goal, or the goal itself when it has none. */
export const goalWord = (goal: string): string => lookUp(GOAL_WORDS, goal) ?? goal

const KILOS = String.raw`[^,.\n]*(?:משקל|קילו|ק["״]ג|שומן)`
const GOALS: [words: RegExp, goal: string][] = [
  [/ריקומפ/, 'recomp'],
  [
    new RegExp(
      [
        'חיטוב|חטוב|חטב|הרזיה|רזות|גי?רעון|דיאטה(?! [א-ת])',
        `(?:לרדת|ירידה|להוריד|הורדת|לאבד|לשרוף|שריפת)${KILOS}`,
        String.raw`לרדת (?:ב?מידה|ב?היקפ|\d{1,2}$)|להוריד (?:את ה)?(?:בטן|כרס)|(?:להיות|אהיה|להיראות) רז`,
      ].join('|'),
      'm',
    ),
    'cut',
  ],
  [new RegExp(`מסה|מסת שריר|(?:לעלות|עלייה|העלאת)${KILOS}`), 'mass'],
]

/** Returns the only goal that the request asks for, such as "cut", or else an empty text. */
export function goalAsked(request: string): string {
  const wishes = wishesIn(request)
  const named = GOALS.filter(([words]) => words.test(wishes))
  return named.length === 1 ? named[0]![1] : ''
}

/** Returns what the request says against a goal, in its own words: "אסור לה לרדת במשקל". */
export const goalsRefused = (request: string): string[] =>
  refusalsIn(request).filter((refusal) => GOALS.some(([words]) => words.test(refusal)))

/** Whether the request rules out a goal, such as the one on the trainee's card. */
export const isGoalRefused = (request: string, goal: string): boolean =>
  refusalsIn(request).some((refusal) => GOALS.some(([words, of]) => of === goal && words.test(refusal)))
