/*
 * Follows a request from its understanding to its effect on the plan. `readUnderstoodPlan`
 * separates the AI's record of what it understood from the days, and `understoodPlanWords` puts it
 * into words. What the request forbids is then applied at two points: `allowedIn` narrows the
 * library that is offered, and `withoutForbidden` removes exercises from finished days.
 */
import { expect, test } from 'vitest'
import { fromFile } from './exercise-library.ts'
import { openDays } from './plan.ts'
import { allowedIn, readUnderstoodPlan, understoodPlanWords, withoutForbidden } from './plan-understood.ts'

const asked = { request: '', isForPowerlifting: false, hasTemplate: true, hasFile: false, hasPlan: true }

test('what the AI has understood of a request counts, and else the request’s own words', () => {
  // Without `said`, the answer has no record of what was understood, so the request's words must
  // supply everything. The opening phrase for a new plan is cut off to keep the expectations
  // short.
  const words = (request: string, said?: object, others = {}) => {
    const answer = [...(said ? [{ understood: 'plan', ...said }] : []), { day: 'יום א' }]
    const { understood, days } = readUnderstoodPlan(answer, { ...asked, ...others, request })
    expect(days).toEqual([{ day: 'יום א' }])
    return understoodPlanWords(understood).replace('זוהתה בקשה לתוכנית חדשה', '')
  }
  const refused = 'מסה, PPL, בלי סקוואט עמוק ובלי קפיצות, לא ביום שישי'
  expect(words(refused)).toBe(' — מסה, חלוקה לפי הבקשה, בלי סקוואט עמוק, בלי קפיצות, לא ביום שישי')
  const said = { goal: 'cut', powerlifting: true, split: 'template', avoid: ['סקוואט', ' ', {}] }
  // The AI's values win over the text: "cut" replaces mass, and the template replaces PPL. Blank
  // or non-text entries in `avoid` are dropped.
  expect(words(refused, said)).toBe(' — חיטוב, פאוורליפטינג, חלוקה לפי התבנית, בלי סקוואט')
  expect(words('מסה בלי סקוואט')).toBe(' — מסה, חלוקה לפי התבנית, בלי סקוואט')
  expect(words('אי אפשר לה ביום שישי')).toBe(' — חלוקה לפי התבנית, אי אפשר לה ביום שישי')
  // An unknown goal and a split of the wrong type are ignored, and without a template no split is
  // mentioned.
  expect(words('4 ימים', { goal: 'x', split: 3, avoid: [] }, { hasTemplate: false })).toBe('')
  expect(words('שיא', {}, { isForPowerlifting: true, hasFile: true })).toBe(
    ' — פאוורליפטינג, חלוקה לפי הבקשה',
  )
})

test.each([
  ['the trainee has a plan', {}, true],
  ['there is no plan to change', { hasPlan: false }, false],
  ['a file brings another plan', { hasFile: true }, false],
])('a request may change the present plan: %s', (_, others, isChange) => {
  const { understood } = readUnderstoodPlan([{ understood: 'change' }, { day: 'א' }], { ...asked, ...others })
  expect(understood.isChange).toBe(isChange)
})

/**
 * The names overlap with muscles on purpose: the squat has "גב" in its name but belongs to the
 * legs.
 */
const library = [
  ['סקוואט עם מוט על הגב', 'רגליים'],
  ['לחיצת רגליים במכונה', 'רגליים'],
  ['לחיצת כתף ביד אחת', 'כתפיים'],
  ['הרחקות לצדדים עם משקולות', 'כתפיים'],
  ['חתירה במוט', 'גב'],
  ['פלאנק על המרפקים', 'בטן'],
].map(([name, group], id) => fromFile({ id, name, muscle_groups: [group!] }))

test.each([
  [['סקוואט'], 'סקוואט'],
  [['בלי סקוואטים ופלאנק'], 'סקוואט פלאנק'],
  [['סקוואט עמוק', 'יום שישי', 'לא כתפיים', 'בלי משקל'], ''],
  [['אסור לה תרגילי בטן'], 'פלאנק'], // by the muscle
  [['גב'], 'חתירה'], // not by the name of the squat
  [['לחיצות כתפיים'], 'לחיצת'],
  [['לחיצות רגליים וכתפיים'], 'לחיצת'],
  [['מוט'], 'סקוואט חתירה'],
  [['רק לא סקוואט', 'אל תיתן לה פלאנק', 'אל תשים חתירה'], 'סקוואט חתירה פלאנק'],
  [['אל תוותר על סקוואט'], ''],
])('if a request forbids %j, these exercises are removed: %s', (avoid, first) => {
  const [legs, upper] = [library.slice(0, 2), library.slice(2)]
  // The third day has no exercises from the start.
  const days = openDays([{ day: 'א', exercises: legs }, { day: 'ב', exercises: upper }, { day: 'מנוחה' }])
  const { days: kept, removed } = withoutForbidden(days, avoid, library)
  // The removed names follow the order of the plan, not that of the prohibitions.
  expect(removed.map((name) => name.split(' ')[0]).join(' ')).toBe(first)
  expect(kept.flatMap(({ exercises }) => exercises)).toHaveLength(library.length - removed.length)
  // Each row leaves at least one exercise in both training days, so no day may disappear, and the
  // rest day stays as well.
  expect(kept).toHaveLength(3)
})

test('the AI isn’t offered what the request forbids by name', () => {
  const names = (request: string) => allowedIn(library, request).map(({ name }) => name.split(' ')[0])
  // The bar rules out the squat and the row by name, and the shoulders rule out two more by
  // muscle, which leaves the leg press and the plank.
  expect(names('מסה, בלי מוט ובלי תרגילי כתפיים')).toEqual(['לחיצת', 'פלאנק'])
  expect(names('מסה, לא אוהבת סקוואט כבד')).toHaveLength(library.length)
})

test('a day with nothing but forbidden exercises is removed, and forbidden supersets are separated', () => {
  const exercises = library.map(({ name }) => ({ name, linked_next: true }))
  const days = openDays([{ exercises: exercises.slice(0, 2) }, { exercises: exercises.slice(2) }])
  // Writes each day as a row of digits, 1 for an exercise that is linked to the next and 0 for one
  // that isn't.
  const links = (avoid: string[]) =>
    withoutForbidden(days, avoid, library).days.map((day) =>
      day.exercises.map((exercise) => +exercise.linked_next).join(''),
    )
  // Forbidding legs empties the first day, so only the second remains, with its links intact.
  // Forbidding supersets removes no exercise but clears the links in both days.
  expect([links(['רגליים']), links(['לא בסופר-סט'])]).toEqual([['1111'], ['00', '0000']])
})
