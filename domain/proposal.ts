/**
 * What a deputy proposes, told so that the senior sees what would change: days with exercises, or meals with foods. All
 * that would be stored is compared. What a line doesn't show by itself is named beside it.
 */
import { textOf } from './json.ts'
import { type Meal, type MealItem, stripNonMeals, VALUES } from './nutrition/menu.ts'
import { type Day, type Exercise, openDays, readPlan } from './training/plan.ts'
import { type SetRecord, secondsOf, setTypeOf } from './training/sets.ts'
import { formatSetsDisplay } from './training/sets-notation.ts'

/** `was`: its amount in the plan that stands, where it is another one. `also`: what else is changed, in words. */
export interface ProposedLine {
  name: string
  amount: string
  is?: 'new' | 'changed' | 'gone'
  was?: string
  also?: string[]
}

export interface ProposedPart {
  title: string
  lines: ProposedLine[]
  is?: 'new' | 'gone'
  also?: string[]
}

/** A line or a part, and the record that it stands for. */
interface Line extends Pick<ProposedLine, 'name' | 'amount'> {
  source: Exercise | MealItem
}
interface Part {
  title: string
  lines: Line[]
  source: Partial<Day | Meal>
}

/** How the changes of a value are called. Values without a word here are told as `OTHER`. */
const WORDS: Readonly<Record<string, string>> = {
  muscles: 'שרירים',
  est_min: 'זמן',
  rest_time: 'מנוחה',
  technique: 'טכניקה',
  description: 'הערה',
  notes: 'הערה',
  cues: 'דגשים',
  linked_next: 'סופר-סט',
  video_url: 'סרטון',
  demo_ex_id: 'סרטון',
  set_type: 'סוג סט',
  recommended_kg: 'משקל',
  reps_min: 'חזרות',
  reps_max: 'חזרות',
  work_seconds: 'זמן',
  meal_type: 'סוג ארוחה',
  day_type: 'סוג יום',
  calories: 'קלוריות',
  protein: 'חלבון',
  carbs: 'פחמימה',
  fat: 'שומן',
  role: 'תפקיד',
  alternatives: 'חלופות',
}
const OTHER = 'פרטים נוספים'
const TITLE = 'שם'
const ORDER = 'סדר'

/** Shown by the line or the part itself, or compared by itself. */
const SHOWN = ['name', 'day', 'sets', 'exercises', 'meal', 'food', 'quantity', 'items', 'variants']

/** Older plans were written without some values: empty ones are all alike. */
const written = (value: unknown): string =>
  !value || (Array.isArray(value) && !value.length) ? '' : JSON.stringify(value)

/** Names of the values that differ. Those with an underscore only say how the editor shows a food. */
const differing = (after: object, before: object): string[] =>
  Object.keys({ ...before, ...after }).filter(
    (key) =>
      !SHOWN.includes(key) &&
      !key.startsWith('_') &&
      written(Reflect.get(after, key)) !== written(Reflect.get(before, key)),
  )

const wordsFor = (keys: readonly string[]): string[] => [
  ...new Set(keys.map((key) => (Object.hasOwn(WORDS, key) ? WORDS[key]! : OTHER))),
]

const daysOf = (plan: unknown): Part[] => {
  const stored = readPlan(plan).active
  return openDays(stored).map((day, place) => ({
    title: day.day.trim(),
    source: day,
    lines: day.exercises.map((exercise, index) => {
      const { sets, sets_reps } = stored[place]!.exercises![index]!
      return { name: exercise.name.trim(), amount: formatSetsDisplay(sets ?? sets_reps), source: exercise }
    }),
  }))
}

/** Each further option of a meal is a part of its own: the trainee may eat that one. */
const mealsOf = (menu: unknown): Part[] =>
  stripNonMeals(menu).plan.flatMap((meal) => {
    const title = meal.meal.trim()
    const linesOf = (items: readonly MealItem[]) =>
      items.map((item) => ({ name: item.food.trim(), amount: item.quantity.trim(), source: item }))
    return [
      { title, source: meal, lines: linesOf(meal.items) },
      ...(meal.variants ?? []).map(({ label, items }) => ({
        title: `${title} · ${label.trim()}`,
        source: {},
        lines: linesOf(items),
      })),
    ]
  })

/** The proposed plan beside the one that stands: what is new or changed is marked, and what would go stands with it. */
export function proposedParts(kind: string, proposed: unknown, standing: unknown): ProposedPart[] {
  const partsOf = kind === 'training_plan' ? daysOf : mealsOf
  const before = partsOf(standing)
  const after = partsOf(proposed)
  const left = [...before]
  const isInOrder = orderOf(before)
  const parts = after.map((part, place): ProposedPart => {
    const same = take(left, ({ title }) => title === part.title) ?? renamed(left, after, place)
    if (!same) {
      const lines = part.lines.map(withForeignFilm)
      return { title: part.title, lines, ...(before.length && { is: 'new' }) }
    }
    const { lines, isReordered } = compared(part.lines, same.lines)
    const also = wordsFor(differing(part.source, same.source))
    if (part.title !== same.title) also.push(TITLE)
    if (isReordered || !isInOrder(same)) also.push(ORDER)
    return { title: part.title, lines, ...(also.length && { also }) }
  })
  return [
    ...parts,
    ...left.map(({ title, lines }) => ({ title, lines: lines.map(bare), is: 'gone' as const })),
  ]
}

/** Tells of one after the other whether it still follows those before it. */
function orderOf<T>(before: readonly T[]): (item: T) => boolean {
  let last = -1
  return (item) => {
    const place = before.indexOf(item)
    const follows = place > last
    last = Math.max(last, place)
    return follows
  }
}

/** Out of the list: what was found once is nobody else's counterpart. */
function take<T>(items: T[], isIt: (item: T) => boolean): T | undefined {
  const place = items.findIndex(isIt)
  return place < 0 ? undefined : items.splice(place, 1)[0]
}

/** A part under a new title still is the one that shares most of its lines. */
function renamed(before: Part[], after: readonly Part[], place: number): Part | undefined {
  const names = new Set(after[place]!.lines.map(({ name }) => name))
  const titles = new Set(after.map(({ title }) => title))
  return take(
    before,
    ({ title, lines }) =>
      !titles.has(title) && lines.filter(({ name }) => names.has(name)).length * 2 > lines.length,
  )
}

const bare = ({ name, amount }: Line): ProposedLine => ({ name, amount })

function withForeignFilm(line: Line): ProposedLine {
  const film = foreignFilm(line)
  return { ...bare(line), ...(film && { also: [film] }) }
}

function compared(after: readonly Line[], before: readonly Line[]) {
  const left = [...before]
  const isInOrder = orderOf(before)
  let isReordered = false
  const lines = after.map((line): ProposedLine => {
    const same =
      take(left, ({ name, amount }) => name === line.name && amount === line.amount) ??
      take(left, ({ name }) => name === line.name)
    if (!same) return { ...withForeignFilm(line), is: 'new' }
    isReordered = !isInOrder(same) || isReordered
    return changed(line, same)
  })
  return { lines: [...lines, ...left.map((line) => ({ ...bare(line), is: 'gone' as const }))], isReordered }
}

function changed(line: Line, same: Line): ProposedLine {
  const [now, then] = [line.source, same.source]
  const ofSets = 'sets' in now && 'sets' in then ? differingSets(now.sets, then.sets) : []
  const keys = [...ofSets, ...differing(now, then)].filter((key) => !followsAmount(key, line, same))
  const film = keys.includes('video_url') && foreignFilm(line)
  const also = wordsFor(keys).map((word) => (film && word === WORDS.video_url ? film : word))
  const was = line.amount === same.amount ? undefined : same.amount
  if (was === undefined && !also.length) return bare(line)
  return { ...bare(line), is: 'changed', ...(was !== undefined && { was }), ...(also.length && { also }) }
}

/** A set that is added is compared with the last one, which it repeats. */
const differingSets = (after: readonly SetRecord[], before: readonly SetRecord[]): string[] =>
  after.flatMap((set, place) => {
    const same = before[place] ?? before.at(-1)
    return same ? differing(inFull(set), inFull(same)) : []
  })

const inFull = (set: SetRecord): SetRecord => {
  const set_type = setTypeOf(set)
  return { ...set, set_type, work_seconds: set_type === 'timed' ? secondsOf(set) : 0 }
}

/** Of twice the amount a food has twice the values: that is no change of its own. */
function followsAmount(key: string, after: Line, before: Line): boolean {
  if (!(VALUES as readonly string[]).includes(key) || after.amount === before.amount) return false
  const [times, unit] = [amountOf(after) / amountOf(before), /[\d.,]+/g]
  const expected = Number(Reflect.get(before.source, key)) * times
  const isSameUnit = after.amount.replace(unit, '') === before.amount.replace(unit, '')
  return isSameUnit && Math.abs(Number(Reflect.get(after.source, key)) - expected) <= 1 + expected / 10
}

const amountOf = ({ amount }: Line): number => Number.parseFloat(amount.replace(',', '.'))

/** A film that lies elsewhere is told by its address: the trainee would be led there. */
function foreignFilm({ source }: Line): string | null {
  const address = 'video_url' in source ? textOf(source.video_url).trim() : ''
  const isOurs = /^(https?:\/\/[^/]+)?\/(storage\/v1\/public|videos|thumbs)\//i.test(address)
  return address && !isOurs ? `${WORDS.video_url}: ${address}` : null
}
