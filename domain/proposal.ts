/**
 * What a deputy proposes, told so that the senior sees what would change: days with exercises, or meals with foods.
 * It comes from another person's page: nothing of its shape is taken for granted.
 */
import { setTypeOf } from './training/sets.ts'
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
}

type Known = Record<string, unknown>

const record = (value: unknown): Known => (value && typeof value === 'object' ? (value as Known) : {})
const list = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
const text = (value: unknown): string =>
  typeof value === 'string' ? value.trim() : typeof value === 'number' ? String(value) : ''

/** What a line does not show, and a change of it counts all the same. */
const FIELDS = {
  rest_time: 'מנוחה',
  technique: 'טכניקה',
  description: 'הערה',
  linked_next: 'סופר-סט',
  calories: 'קלוריות',
  protein: 'חלבון',
  carbs: 'פחמימה',
  fat: 'שומן',
}
const SET_FIELDS = {
  recommended_kg: 'משקל',
  reps_min: 'חזרות',
  reps_max: 'חזרות',
  work_seconds: 'זמן',
}

/** The record behind each line. */
const sources = new WeakMap<ProposedLine, Known>()
function lineOf(source: Known, name: unknown, amount: string): ProposedLine {
  const line = { name: text(name), amount }
  sources.set(line, source)
  return line
}

/** A field that one of them lacks is no change: older plans were written without it. */
const differing = (after: Known, before: Known, fields: Readonly<Record<string, string>>): string[] =>
  Object.keys(fields)
    .filter((key) => after[key] !== undefined && before[key] !== undefined)
    .filter((key) => String(after[key] ?? '') !== String(before[key] ?? ''))
    .map((key) => fields[key]!)

const typeOf = ({ set_type }: Known): string => setTypeOf({ set_type: text(set_type) })

function changesBehind(after: ProposedLine, before: ProposedLine): string[] {
  const [now, then] = [sources.get(after)!, sources.get(before)!]
  const setsThen = list(then.sets)
  const ofSets = list(now.sets)
    .slice(0, setsThen.length)
    .flatMap((set, place) => {
      const [one, other] = [record(set), record(setsThen[place])]
      return [...differing(one, other, SET_FIELDS), ...(typeOf(one) === typeOf(other) ? [] : ['סוג סט'])]
    })
  return [...new Set([...ofSets, ...differing(now, then, FIELDS)])]
}

const daysOf = (plan: unknown): ProposedPart[] =>
  list(Array.isArray(plan) ? plan : record(plan).active).map((day) => {
    const { name, day: title, exercises } = record(day)
    return {
      title: text(name) || text(title),
      lines: list(exercises).map((exercise) => {
        const { name, sets, sets_reps } = record(exercise)
        return lineOf(record(exercise), name, formatSetsDisplay(sets ?? sets_reps))
      }),
    }
  })

/** Each further option of a meal is a part of its own: the trainee may eat that one. */
const mealsOf = (menu: unknown): ProposedPart[] =>
  list(menu).flatMap((meal) => {
    const { meal: title, items, variants } = record(meal)
    const part = (title: string, items: unknown) => ({
      title,
      lines: list(items).map((item) => lineOf(record(item), record(item).food, text(record(item).quantity))),
    })
    return [
      part(text(title), items),
      ...list(variants).map((option) =>
        part(`${text(title)} · ${text(record(option).label)}`, record(option).items),
      ),
    ]
  })

/** The proposed plan beside the one that stands: what is new or changed is marked, and what would go stands with it. */
export function proposedParts(kind: string, proposed: unknown, standing: unknown): ProposedPart[] {
  const partsOf = kind === 'training_plan' ? daysOf : mealsOf
  const before = partsOf(standing)
  const after = partsOf(proposed)
  if (!before.length) return after
  const parts = after.map((part, place): ProposedPart => {
    const same = take(before, (other) => other.title === part.title) ?? renamed(before, after, place)
    return same ? { ...part, lines: compared(part.lines, same.lines) } : { ...part, is: 'new' }
  })
  return [...parts, ...before.map((part) => ({ ...part, is: 'gone' as const }))]
}

/** Out of the list: what was found once is nobody else's counterpart. */
function take<T>(items: T[], isIt: (item: T) => boolean): T | undefined {
  const place = items.findIndex(isIt)
  return place < 0 ? undefined : items.splice(place, 1)[0]
}

/** A part under a new title still is the one that shares most of its lines. */
function renamed(before: ProposedPart[], after: ProposedPart[], place: number): ProposedPart | undefined {
  const names = new Set(after[place]!.lines.map(({ name }) => name))
  const titles = new Set(after.map(({ title }) => title))
  return take(
    before,
    ({ title, lines }) =>
      !titles.has(title) && lines.filter(({ name }) => names.has(name)).length * 2 > lines.length,
  )
}

function compared(after: readonly ProposedLine[], before: readonly ProposedLine[]): ProposedLine[] {
  const left = [...before]
  const lines = after.map((line): ProposedLine => {
    const same =
      take(left, ({ name, amount }) => name === line.name && amount === line.amount) ??
      take(left, ({ name }) => name === line.name)
    if (!same) return { ...line, is: 'new' }
    // Another amount of a food has other values by itself.
    if (same.amount !== line.amount) return { ...line, is: 'changed', was: same.amount }
    const also = changesBehind(line, same)
    return also.length ? { ...line, is: 'changed', also } : line
  })
  return [...lines, ...left.map((line) => ({ ...line, is: 'gone' as const }))]
}
