/** Spoils the stand-in's answers the way AI models sometimes do. Each way takes the usual list of days or meals. */
import { type Meal, macroSum } from '../../../domain/nutrition/menu.ts'
import type { AiRequest, Kind } from './request.ts'
import { withOtherTargets, withoutLimits } from './understood.ts'

export const SPOILS = {
  /** Polite words, and no list. */
  refused: () => 'אשמח לעזור! כדי לדייק אצטרך עוד כמה פרטים: מה סדר היום, ומה חשוב לך במיוחד?',
  /** In a code fence, with a remark behind it. */
  wrapped: (answer) => `\`\`\`json\n${textOf(answer)}\n\`\`\`\nבהצלחה! אפשר לבקש ממני שינויים בכל שלב.`,
  /** An unescaped quote inside a name, and one comma too many. */
  quotes: (answer) => withBareQuote(answer).replace(/\]$/, ',]'),
  /** Cut off in the middle of a meal or a day. */
  cut: (answer) => cutOff(textOf(answer)),
  /** Cut off, with an unescaped quote before that. */
  broken: (answer) => cutOff(withBareQuote(answer)),
  empty: (answer) => (typeof answer === 'string' ? '' : '[]'),
  /** One more "meal" with the day's totals. */
  sums: (answer) => textOf(typeof answer === 'string' ? answer : [...answer, daySum(answer)]),
  /** Misses the targets. */
  off: ([understood], kind, request) =>
    textOf([
      understood as object,
      ...(kind.answer({ ...request, text: withOtherTargets(request.text) }).slice(1) as object[]),
    ]),
  /** Forgets what the trainee doesn't eat. */
  forgets: (_, kind, request) =>
    textOf(kind.answer({ ...request, text: withoutLimits(request.text) })).replace(/,"avoid":\[\]/, ''),
  /** Some names that no library has. */
  unknown: (answer) => {
    let count = 0
    return textOf(answer).replace(/"(name|food)":"[^"]*"/g, (name, key) =>
      count++ % 4 ? name : `"${key}":"${key === 'food' ? 'מעדן' : 'תרגיל'} דמיוני ${count}"`,
    )
  },
} satisfies Record<string, (answer: object[] | string, kind: Kind, request: AiRequest) => string>

export type Spoil = keyof typeof SPOILS

export const textOf = (answer: object[] | string): string =>
  typeof answer === 'string' ? answer : JSON.stringify(answer)

const cutOff = (text: string) => text.slice(0, Math.floor(text.length * 0.9))

/** "ארוחת בוקר" becomes "ארוחת "בוקר"". */
const withBareQuote = (answer: object[] | string) =>
  textOf(answer).replace(/"(meal|day)":"([^"]*?)([^" ]+)"/, '"$1":"$2"$3""')

function daySum(menu: readonly Partial<Meal>[]): Meal {
  const sums = macroSum(menu.flatMap(({ items = [] }) => items))
  return { meal: 'סה"כ יומי', items: [{ food: 'סה"כ', quantity: '', ...sums }] }
}
