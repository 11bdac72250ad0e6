/**
 * Compares a deputy's proposed plan or menu with the current one, so that the senior coach can review the changes.
 * Compares everything that would be stored. Changes that a line's own text doesn't show are named in `also`.
 */
import { lookUp, textOf } from './json.ts'
import { type Meal, type MealItem, stripNonMeals, VALUES } from './nutrition/menu.ts'
import { isFilmed } from './training/exercise-library.ts'
import { type Day, type Exercise, openDays, readPlan } from './training/plan.ts'
import { type SetRecord, secondsOf, setTypeOf } from './training/sets.ts'
import { formatSetsDisplay } from './training/sets-notation.ts'
import { isOwnFile } from './training/video-address.ts'

/** An exercise or food. `was` is its amount in the current plan, if different. `also` names the other changes. */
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

/** A line or part to compare, with its record in the plan. */
interface Line extends Pick<ProposedLine, 'name' | 'amount'> {
  source: Exercise | MealItem
  /** Names the address of a video on another site, because the plan would send the trainee there. */
  foreignVideo?: string | null
}
interface Part {
  title: string
  lines: Line[]
  source: Partial<Day | Meal>
}

/** Hebrew names of the changed values. Values missing here are shown as `OTHER`. */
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

/** Values that `differing` skips, because the line shows them or they are compared separately. */
const SHOWN = ['name', 'day', 'sets', 'exercises', 'meal', 'food', 'quantity', 'items', 'variants']

/** Serialises a value for comparison. All empty values are equal, because older plans were stored without some. */
const comparable = (value: unknown): string =>
  !value || (Array.isArray(value) && !value.length) ? '' : JSON.stringify(value)

/** Returns the keys whose values differ. Skips keys with an underscore: they only say how the editor shows a food. */
const differing = (after: object, before: object): string[] =>
  Object.keys({ ...before, ...after }).filter(
    (key) =>
      !SHOWN.includes(key) &&
      !key.startsWith('_') &&
      comparable(Reflect.get(after, key)) !== comparable(Reflect.get(before, key)),
  )

const wordsFor = (keys: readonly string[]): string[] => [
  ...new Set(keys.map((key) => lookUp(WORDS, key) ?? OTHER)),
]

const daysOf = (plan: unknown, site: string): Part[] => {
  const stored = readPlan(plan).active
  return openDays(stored).map((day, dayIndex) => ({
    title: day.day.trim(),
    source: day,
    lines: day.exercises.map((exercise, index) => {
      const { sets, sets_reps } = stored[dayIndex]!.exercises![index]!
      return {
        name: exercise.name.trim(),
        amount: formatSetsDisplay(sets ?? sets_reps),
        // Saving a plan adds the library's drawings by itself.
        source: isFilmed(exercise.video_url) ? exercise : { ...exercise, video_url: '' },
        foreignVideo: foreignVideo(exercise, site),
      }
    }),
  }))
}

/** Lists each option of a meal as its own part, because the trainee eats only one of them. */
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

/**
 * Returns the proposed plan with its changes marked. Includes what the proposal would remove from the current plan.
 * `site` is any address on this site. Videos on other sites are shown with their address.
 */
export function proposedParts(
  kind: string,
  proposed: unknown,
  current: unknown,
  site: string,
): ProposedPart[] {
  const partsOf = kind === 'training_plan' ? daysOf : mealsOf
  const before = partsOf(current, site)
  const after = partsOf(proposed, site)
  const left = [...before]
  const isInOrder = orderOf(before)
  const titles = new Set(after.map(({ title }) => title))
  const parts = after.map((part): ProposedPart => {
    const same = take(left, ({ title }) => title === part.title) ?? renamed(left, part, titles)
    if (!same) {
      const lines = part.lines.map(withForeignVideo)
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

/**
 * Returns a function to call with each item in its new order. It tells whether the item still follows all items passed
 * before it, as it did in `before`.
 */
function orderOf<T>(before: readonly T[]): (item: T) => boolean {
  let last = -1
  return (item) => {
    const index = before.indexOf(item)
    const follows = index > last
    last = Math.max(last, index)
    return follows
  }
}

/** Removes the first match from the list and returns it, so that no other item is matched with it. */
function take<T>(items: T[], isIt: (item: T) => boolean): T | undefined {
  const index = items.findIndex(isIt)
  return index < 0 ? undefined : items.splice(index, 1)[0]
}

/**
 * Finds the old part that was renamed: its title isn't among the new `titles`, but more than half of its lines are in the
 * new part.
 */
function renamed(before: Part[], part: Part, titles: ReadonlySet<string>): Part | undefined {
  const names = new Set(part.lines.map(({ name }) => name))
  return take(
    before,
    ({ title, lines }) =>
      !titles.has(title) && lines.filter(({ name }) => names.has(name)).length * 2 > lines.length,
  )
}

const bare = ({ name, amount }: Line): ProposedLine => ({ name, amount })

const withForeignVideo = (line: Line): ProposedLine => ({
  ...bare(line),
  ...(line.foreignVideo && { also: [line.foreignVideo] }),
})

function compared(after: readonly Line[], before: readonly Line[]) {
  const left = [...before]
  const isInOrder = orderOf(before)
  let isReordered = false
  const lines = after.map((line): ProposedLine => {
    const same =
      take(left, ({ name, amount }) => name === line.name && amount === line.amount) ??
      take(left, ({ name }) => name === line.name)
    if (!same) return { ...withForeignVideo(line), is: 'new' }
    isReordered = !isInOrder(same) || isReordered
    return changed(line, same)
  })
  return { lines: [...lines, ...left.map((line) => ({ ...bare(line), is: 'gone' as const }))], isReordered }
}

function changed(line: Line, same: Line): ProposedLine {
  const [now, then] = [line.source, same.source]
  const ofSets = 'sets' in now && 'sets' in then ? differingSets(now.sets, then.sets) : []
  const keys = [...ofSets, ...differing(now, then)].filter((key) => !followsAmount(key, line, same))
  const video = keys.includes('video_url') && line.foreignVideo
  const weight = keys.includes('recommended_kg') && weightChange(now, then)
  const also = wordsFor(keys).map((word) => {
    if (word === WORDS.video_url) return video || word
    return word === WORDS.recommended_kg ? weight || word : word
  })
  const was = line.amount === same.amount ? undefined : same.amount
  if (was === undefined && !also.length) return bare(line)
  return { ...bare(line), is: 'changed', ...(was !== undefined && { was }), ...(also.length && { also }) }
}

/** Tells the coach's old and new weight: a much heavier one may harm the trainee. */
function weightChange(now: Line['source'], then: Line['source']): string | undefined {
  const [kilos, before] = [kilosOf(now), kilosOf(then)]
  if (kilos === before) return
  const instead = before && ` במקום ${before}`
  return `${WORDS.recommended_kg}: ${kilos ? `${kilos} ק״ג` : 'ללא'}${instead}`
}

/** "20", or "20–25" if the sets differ. Empty without a weight. */
function kilosOf(source: Line['source']): string {
  const kilos = 'sets' in source ? source.sets.flatMap(({ recommended_kg }) => recommended_kg || []) : []
  return [...new Set(kilos.length ? [Math.min(...kilos), Math.max(...kilos)] : [])].join('–')
}

/** Compares sets by index. An added set is compared with the last old one, because the editor adds sets as copies. */
const differingSets = (after: readonly SetRecord[], before: readonly SetRecord[]): string[] =>
  after.flatMap((set, index) => {
    const same = before[index] ?? before.at(-1)
    return same ? differing(inFull(set), inFull(same)) : []
  })

const inFull = (set: SetRecord): SetRecord => {
  const set_type = setTypeOf(set)
  return { ...set, set_type, work_seconds: set_type === 'timed' ? secondsOf(set) : 0 }
}

/** Tells whether a food's value changed only in proportion to its amount: twice the food has twice the calories. */
function followsAmount(key: string, after: Line, before: Line): boolean {
  if (!(VALUES as readonly string[]).includes(key) || after.amount === before.amount) return false
  const [times, unit] = [amountOf(after) / amountOf(before), /[\d.,]+/g]
  const expected = Number(Reflect.get(before.source, key)) * times
  const isSameUnit = after.amount.replace(unit, '') === before.amount.replace(unit, '')
  return isSameUnit && Math.abs(Number(Reflect.get(after.source, key)) - expected) <= 1 + expected / 10
}

const amountOf = ({ amount }: Line): number => Number.parseFloat(amount.replace(',', '.'))

function foreignVideo({ video_url }: Exercise, site: string): string | null {
  const address = textOf(video_url).trim()
  return address && !isOwnFile(address, site) ? `${WORDS.video_url}: ${address}` : null
}
