/**
 * Presses random buttons and types into random fields of the two editors, without a browser, and checks that each press
 * changes only the record that it was on. `DOCUMENTS=30000 SEED=7` tries more and others.
 */
import type { TemplateResult } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { expect, test, vi } from 'vitest'
import { rowFood } from '../../../domain/nutrition/foods.ts'
import { type Meal, type MealItem, newItem, stripNonMeals } from '../../../domain/nutrition/menu.ts'
import {
  applyAgentAlternatives,
  normalizeAgentVariants,
  readMenuAnswer,
} from '../../../domain/nutrition/menu-answer.ts'
import { onFirstUseFor } from '../../../domain/on-first-use.ts'
import { type Day, openDays, readDays } from '../../../domain/training/plan.ts'
import { randomOf } from '../../../tests/random.ts'
import { keyOf } from '../../ui/records.ts'
import { menuEditor, menuHead } from '../menu-editor/editor.ts'
import {
  changePlan as changeMenuPlan,
  itemsOf,
  type MenuPage,
  newMenu,
  placeBuiltMenu,
  replaceMenu,
  setOpen,
  takeStored,
} from '../menu-editor/menu.ts'
import { shownOption } from '../menu-editor/options.ts'
import { archiveTool, renderArchiveList } from '../training-editor/archive.ts'
import { copyTool } from '../training-editor/clipboards.ts'
import { openDemoPicker } from '../training-editor/demo.ts'
import { planEditor, planHead } from '../training-editor/editor.ts'
import {
  changePlan,
  type EditedPlan,
  newPlan,
  type PlanPage,
  showStoredPlan,
} from '../training-editor/plan.ts'

const DOCUMENTS = Number(process.env.DOCUMENTS ?? 3000)
const SEED = Number(process.env.SEED ?? 1)
/** Presses in each menu and plan. */
const PRESSES = 4
/** Generous, in ms: on a busy machine this takes a minute. */
const TIMEOUT = 600_000

const random = randomOf(SEED)
const below = (limit: number): number => Math.floor(random() * limit)
const oneOf = <Item>(list: readonly Item[]): Item => list[below(list.length)]!
const several = <Item>(most: number, make: (index: number) => Item): Item[] =>
  Array.from({ length: 1 + below(most) }, (_, index) => make(index))

/** What the last press offers: suggestions under a field, and the action of a notice. */
let offered: (() => unknown)[] = []

// The parts of the page that need a browser, and only show or ask.
vi.stubGlobal('document', {
  addEventListener() {},
  getElementById: () => null,
  querySelector: () => null,
  createElement: () => ({ click() {} }),
})
vi.stubGlobal('fetch', async () => Response.error())
vi.mock('../../ui/draw.ts', () => ({
  changed() {},
  redraw() {},
  drawChanges() {},
  drawnWithPage() {},
  update: Object.assign,
}))
vi.mock('../../ui/button.ts', () => ({ press: (work: unknown) => work }))
vi.mock('../../ui/fold.ts', () => ({ fold: (fold: object) => ({ fold }), inPieces: () => null }))
vi.mock('../../ui/menu.ts', () => ({ menuButton: (_: string, items: unknown) => ({ items }) }))
vi.mock('../../ui/in-two-steps.ts', () => ({
  inTwoSteps: (view: (isWhole: boolean) => unknown) => view(true),
}))
vi.mock('../../ui/tabs.ts', () => ({
  choice: () => null,
  tabs: ({ choices, choose }: { choices: [unknown][]; choose(value: unknown): void }) => ({
    items: () => choices.map(([value]) => ({ label: 'tab', run: () => choose(value) })),
  }),
}))
vi.mock('../../ui/under-thumb.ts', () => ({
  keepPosition: (_: unknown, work: () => void) => work(),
  keepUnderThumb: (work: unknown) => work,
  fillInAtOnce() {},
  showOpened() {},
}))
vi.mock('../../ui/ask.ts', () => ({ ask: async () => true, askText: async () => 'בלוק' }))
vi.mock('../../ui/sheet.ts', () => ({
  openSheet(_: object, view: unknown) {
    offered = controlsIn(typeof view === 'function' ? view() : view).map((make) => () => make().press())
    return { close: async () => {} }
  },
}))
vi.mock('../../ui/suggest.ts', () => ({
  suggest: (_: unknown, suggestions: { pick(): void }[]) => {
    offered = suggestions.map(({ pick }) => pick)
  },
}))
vi.mock('../../ui/toast.ts', () => ({
  toast(_: string, _kind: string, { action }: { action?: { run(): void } } = {}) {
    if (action) offered = [action.run]
  },
}))
vi.mock('../../rows/reading.ts', () => ({
  reading: () => ({ view: (_: object, _failed: string, view: () => unknown) => view(), failure: () => null }),
}))

/** A button or a field. `on` says which records it is on: [1, 2] is the third food of the second meal. */
interface Control {
  on: number[]
  label: string
  /** What it types. Empty for a button. */
  typed: string
  press(): unknown
}

type Directive = { _$litDirective$: unknown; values: unknown[] }
const classOf = (directive: unknown) => (directive as Directive)._$litDirective$
const [guarded, repeated] = [classOf(guard([], () => 0)), classOf(repeat([], () => 0))]

/** The name of the attribute before each value of a template: "@click", "id". */
const namesIn = onFirstUseFor((strings: TemplateStringsArray) =>
  strings.map((text) => /\s([@?.]?[\w-]+)=$/.exec(text)?.[1]),
)

/** Finds all controls in a view, without rendering it. Each is made when it is needed. */
function controlsIn(view: unknown): (() => Control)[] {
  const found: (() => Control)[] = []
  /** Each meal, food, day and exercise has an element of its own. `counts` holds how many of them came before. */
  const visit = (view: unknown, on: number[], counts: [number]): void => {
    if (!view || typeof view !== 'object') return
    if (Array.isArray(view)) {
      for (const part of view) visit(part, on, counts)
      return
    }
    const inside = (id: unknown): [number[], [number]] =>
      String(id).startsWith('record-') ? [[...on, counts[0]++], [0]] : [on, counts]
    const { fold, items, values = [], strings } = view as Partial<TemplateResult> & Mocked
    if (fold) {
      const at = inside(fold.id)
      visit(fold.tools, ...at)
      if (fold.held ? fold.held.isOpen : !below(4)) visit(fold.body(), ...at)
    } else if (items) {
      for (const { label, disabled, run } of items())
        if (!disabled) found.push(() => ({ on, label, typed: '', press: run }))
    } else if (strings) {
      const names = namesIn(strings)
      const at = inside(values[names.indexOf('id')])
      const isDisabled = values[names.indexOf('?disabled')]
      for (const [i, value] of values.entries()) {
        const event = names[i]
        if (event !== '@click' && event !== '@input' && event !== '@change') visit(value, ...at)
        else if (typeof value === 'function' && !isDisabled)
          found.push(() => control(event.slice(1), value as Listener, view as TemplateResult, at[0]))
      }
    } else if (classOf(view) === guarded) {
      visit((values[1] as () => unknown)(), on, counts)
    } else if (classOf(view) === repeated) {
      const [list, , render] = values as [unknown[], unknown, (item: unknown, index: number) => unknown]
      visit(list.map(render), on, counts)
    }
  }
  visit(view, [], [0])
  return found
}

/** What the functions return that are replaced above. */
interface Mocked {
  fold?: { id: string; held?: { isOpen: boolean }; tools?: unknown; body(): unknown }
  items?: () => { label: string; disabled?: boolean; run(): unknown }[]
}

type Listener = (event: object) => unknown

function control(type: string, listen: Listener, { strings, values }: TemplateResult, on: number[]): Control {
  const markup = strings.join('')
  const label = String(
    values[namesIn(strings).indexOf('aria-label')] ?? /aria-label="([^"]*)"/.exec(markup)?.[1] ?? '',
  )
  const number = 100 + below(200)
  const typed = type !== 'input' ? '' : markup.includes('input num') ? `${number}` : `מילה${number}א`
  const currentTarget = {
    value: typed,
    selectedIndex: below(values.findLast(Array.isArray)?.length || 1),
    classList: { toggle() {} },
    setCustomValidity() {},
    closest: () => null,
  }
  return { on, label, typed, press: () => listen({ type, currentTarget }) }
}

/** Waits for the work that a press has started. */
const settled = () => new Promise((done) => setImmediate(done))

/** Leaves out links: a change may end that of the exercise before it. */
const textOf = (record: unknown) =>
  JSON.stringify(record, (name, value) => (name === 'linked_next' ? undefined : value))

function expectSame(after: readonly unknown[], before: readonly unknown[]): void {
  const isSame =
    after.length === before.length &&
    after.every((record, i) => record === before[i] || textOf(record) === textOf(before[i]))
  if (!isSame) expect(after).toEqual(before)
}

/**
 * Checks that `after` differs from `before` only at `index`, where a tool has changed, removed or added records, or has
 * merged several. Returns what is there now.
 */
function changedAt(
  index: number,
  before: readonly object[],
  after: readonly object[],
  merged = 1,
): readonly object[] {
  const end = after.length - (before.length - index - merged)
  expectSame(after.slice(0, index), before.slice(0, index))
  expectSame(after.slice(end), before.slice(index + merged))
  return after.slice(index, end)
}

/** An editor in the test: how it looks, and the records that it shows at a place. */
interface Editor {
  view(): unknown
  /** Opens a random record. */
  open(): void
  /** The records of the whole document, or those that are shown in one of them. */
  records(of?: unknown): readonly object[]
  /** Changes that come from elsewhere: the AI, a template. */
  replace: (() => void)[]
}

async function pressAll({ view, open, records, replace }: Editor): Promise<void> {
  for (let i = 0; i < PRESSES; i++) {
    if (!below(10)) oneOf(replace)()
    open()
    const { on, label, typed, press } = oneOf(controlsIn(view()))()
    const [outer, inner] = on
    const before = records()
    const inside = outer === undefined ? [] : records(before[outer])
    offered = []
    await press()
    await settled()
    if (outer !== undefined) {
      const now = changedAt(outer, before, records(), label === 'מזג כאופציה' ? 2 : 1)
      if (typed && !/^(הוסף חלופה|מקור)/.test(label)) expect(textOf(now)).toContain(typed)
      const by = { 'הזז למעלה': -1, 'הזז למטה': 1 }[label]
      if (by) expect(textOf(records(now[0])[inner! + by])).toBe(textOf(inside[inner!]))
      else if (inner !== undefined) changedAt(inner, inside, records(now[0]))
    }
    // Picks a suggestion, or undoes the change.
    if (offered.length && below(2)) {
      await oneOf(offered)()
      await settled()
    }
  }
}

const names = ['חזה עוף', 'אורז לבן מבושל', 'קוטג׳ 5%', 'טחינה גולמית', 'ביצה', 'לחם מלא', 'עגבנייה', 'טופו']
const foods = names.map((name, i) =>
  rowFood({ id: i + 1, name, calories: 60 + i * 40, protein: 25 - i * 3, carbs: i * 4, fat: 2 + i * 3 }),
)

const inventedFood = (): MealItem => ({
  ...newItem(),
  food: oneOf([...names, 'מרק של סבתא']),
  quantity: oneOf(['100 גרם', '2 כפות', '', '60 גרם']),
  calories: below(400),
  protein: below(30),
  carbs: below(40),
  fat: below(20),
})

/** Some meals have the same name, and some are options as older menus store them. */
const inventedMeal = (): Meal => ({
  meal: oneOf([
    'ביניים',
    'ביניים',
    'ארוחת בוקר',
    'ארוחת בוקר — אופציה 1',
    'ארוחת בוקר — אופציה 2',
    'ערב',
    '',
  ]),
  day_type: oneOf(['any', 'any', 'any', 'training', 'rest']),
  items: several(3, inventedFood),
  ...(below(2)
    ? { variants: several(3, (i) => ({ label: `אופציה ${i + 2}`, items: several(3, inventedFood) })) }
    : {}),
})

const page = {
  isOpen: () => true,
  mayEdit: () => true,
  requireEdit: () => true,
  requireChange: () => true,
  library: {
    now: () => ({ foods, isLoaded: true, kosher: true, offered: 7, found: 20 }),
    loaded: async () => {},
    load: async () => {},
  },
  savesItself: () => true,
  addFood() {},
  setTargets: async () => null,
  showTargets() {},
  targets: () => ({ goal: 'cut', calories: 2000, protein: 150, carbs: 200, fat: 60 }),
  save: async () => ({ how: 'nothing' }),
  document: { look: async () => ({ data: null, error: null }), save: async () => ({ how: 'saved' }) },
} as object as MenuPage

test(
  `each press in ${DOCUMENTS} invented menus changes the food or the meal that it was on`,
  async () => {
    const menu = newMenu(page)
    const editor: Editor = {
      view: () => [menuHead(menu).tools, menuEditor(menu)],
      open() {
        const meal = oneOf(menu.now.plan)
        if (!meal) return
        const option = below(1 + (meal.variants?.length ?? 0))
        const food = oneOf((option ? meal.variants![option - 1]! : meal).items)
        const fields = keyOf(food && below(4) ? food : meal)
        setOpen(menu, { meal: keyOf(meal), option, fields })
      },
      records(of) {
        if (!of) return menu.now.plan
        const meal = of as Meal
        const option = shownOption(menu, meal)
        return option ? meal.variants![option - 1]!.items : itemsOf(menu, meal)
      },
      replace: [
        () => placeBuiltMenu(menu, { plan: changedByAi(menu.now.plan), avoid: [], avoidBefore: [] }),
        () => replaceMenu(menu, stripNonMeals(several(4, inventedMeal)).plan),
        // What one spread too many would do.
        () =>
          changeMenuPlan(menu, (plan) => [
            ...plan,
            ...plan.slice(0, 1),
            ...plan.slice(-1).map((meal) => ({ ...meal })),
          ]),
      ],
    }
    for (let i = 0; i < DOCUMENTS; i++) {
      takeStored(menu, { plan: several(5, inventedMeal), archive: null, day_targets: null, avoid: [] })
      setOpen(menu, { added: null, amount: null, renamed: null })
      await pressAll(editor)
    }
  },
  TIMEOUT,
)

/** The AI changes some foods and leaves the others, or adds a meal of a name that is there already. */
function changedByAi(current: Meal[]): Meal[] {
  if (!current.some(({ items }) => items.some(({ food }) => food.trim()))) return current
  const answer = current.map((meal) => ({
    ...meal,
    items: below(2) ? meal.items : [...meal.items, inventedFood()],
  }))
  const answered = [
    { understood: 'change' },
    ...answer,
    ...(below(2) && answer[0] ? [{ ...answer[0], day_type: 'rest' }] : []),
  ]
  const { plan } = readMenuAnswer(
    JSON.parse(JSON.stringify(answered)),
    { request: '', hasFile: false, current },
    foods,
  )
  return normalizeAgentVariants(applyAgentAlternatives(plan, foods).plan).plan
}

const inventedDay = (): object => ({
  day: oneOf(['יום א׳', 'יום א׳', 'PUSH', '']),
  muscles: ['חזה'],
  exercises: several(4, () => ({
    name: oneOf(['לחיצת חזה', 'לחיצת חזה', 'סקוואט', '']),
    sets: oneOf(['4x8-12', '3×20/15/12', '']),
    linked_next: !below(3),
  })),
})
const inventedDays = (): Day[] => openDays(readDays(several(4, inventedDay)))

const exercises = ['לחיצת חזה', 'סקוואט', 'חתירה'].map((name, i) => ({
  id: i + 1,
  name,
  video: `https://example.test/${i}.mp4`,
  thumb: '',
  muscle_group: 'חזה',
  sub_muscle_group: '',
  cues: 'גב ישר',
}))

test(
  `each press in ${DOCUMENTS} invented plans changes the exercise or the day that it was on`,
  async () => {
    const plan = newPlan({
      ...page,
      library: {
        now: () => exercises,
        isWhole: () => true,
        hasFailed: () => false,
        loaded: async () => {},
        load: async () => {},
      },
      chooseVideo: openDemoPicker,
      tools: (shown: EditedPlan) => [copyTool(shown), archiveTool(shown)],
      draftName: () => null,
      document: { seen: () => null },
      save: async () => ({ how: 'saved' }),
    } as object as PlanPage)
    const editor: Editor = {
      view: () => [planHead(plan).tools, planEditor(plan, () => renderArchiveList(plan))],
      open() {
        const day = oneOf(plan.now.active)
        if (day) plan.open = keyOf(oneOf([day, ...day.exercises]))
      },
      records: (of) => (of ? (of as Day).exercises : plan.now.active),
      replace: [
        () => changePlan(plan, (now) => ({ ...now, active: inventedDays() })),
        () =>
          changePlan(plan, (now) => ({
            ...now,
            active: [...now.active, ...now.active.slice(-1).map((day) => ({ ...day }))],
          })),
      ],
    }
    for (let i = 0; i < DOCUMENTS; i++) {
      showStoredPlan(plan, several(4, inventedDay))
      await pressAll(editor)
    }
  },
  TIMEOUT,
)
