/*
 * Checks the two halves of the plan prompt: which exercise names are offered for a request, and
 * which sections the finished prompt has, in what order. The list tests use small made-up
 * libraries for exact counts and ranks, and the app's own exercise file for equipment. The prompt
 * tests search the built text for a phrase from each section, so a change of wording in the rules
 * can fail them.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { type ExerciseFileRecord, fromFile } from './exercise-library.ts'
import { injuryLines } from './injuries.ts'
import { buildExerciseList, buildPlanPrompt, exampleNames, templateSection } from './plan-prompt.ts'

const exercise = (name: string, muscle_group: string, media: { video?: string; thumb?: string } = {}) => ({
  name,
  muscle_group,
  video: '',
  thumb: '',
  ...media,
})
/**
 * Each group has 70 exercises, more than the limit of 60, so both limits show in the counts. The
 * group without a name is listed under "אחר".
 */
const many = ['חזה', 'כתפיים', 'ידיים', 'גב', 'פול באדי', ''].flatMap((group) =>
  Array.from({ length: 70 }, (_, i) => exercise(`${group} ${i}`, group)),
)

// With no group asked for, all get 60 names. "Push" is a hint for chest, shoulders and arms, so
// those keep 60 and the rest get 18. In the last request the back is only refused, which must not
// count as asking for it.
test.each([
  ['ארבעה ימים בשבוע', [60, 60, 60, 60, 60, 60]],
  ['Push workout', [60, 60, 60, 18, 18, 18]],
  ['מחזק גב', [18, 18, 18, 60, 18, 18]],
  ['יד שמאל כואבת', [18, 18, 60, 18, 18, 18]],
  ['אחרי ניתוח, בלי תרגילי גב', [60, 60, 60, 60, 60, 60]],
])('for the request %j the groups list these numbers of names: %j', (request, counts) => {
  const list = buildExerciseList(many, request)
  // The part before the first group heading is the introduction, so it is cut off.
  const groups = list.split('### ').slice(1)
  expect(groups.map((group) => group.split('\n')[0])).toEqual([
    'חזה',
    'כתפיים',
    'ידיים',
    'גב',
    'פול באדי',
    'אחר',
  ])
  expect(groups.map((group) => group.split('\n')[1]!.split(', ').length)).toEqual(counts)
})

test('exercises with a video or picture come first, then Hebrew names, otherwise in the library’s order', () => {
  // The ranks are 0, 1, 2, 3 and 1: two points for a video or picture, one for a Hebrew name. The
  // two exercises with rank 1 keep their order because the sort is stable.
  const library = [
    exercise('Dips', 'חזה'),
    exercise('פרפר', 'חזה'),
    exercise('Push-Up', 'חזה', { thumb: 'a.jpg' }),
    exercise('לחיצת חזה', 'חזה', { video: 'a.mp4' }),
    exercise('קרוס אובר', 'חזה'),
  ]
  expect(buildExerciseList(library, '')).toContain('לחיצת חזה, Push-Up, פרפר, קרוס אובר, Dips\n')
})

/**
 * The path is relative to the working directory, so the tests must be started from the project's
 * root.
 */
const fileLibrary = (
  JSON.parse(readFileSync('public/data/strength_exercises.json', 'utf8')) as ExerciseFileRecord[]
).map(fromFile)

test('a plan for training at home gets the exercises for its equipment, and its example comes from the same list', () => {
  const list = (request: string) => buildExerciseList(fileLibrary, request)
  const home = list('מתאמן בבית עם משקולות יד וגומיות בלבד, 30 דקות, מתחיל. אלרגי לבוטנים')
  // When the named equipment is all there is, a group with fitting exercises lists only those.
  expect(home).not.toMatch(/מכונה|כבל|פולי|סמית|עם מוט|קטלבל/)
  for (const name of [
    'לחיצת חזה עם גומייה',
    'גובלט סקוואט',
    'משיכת גומייה מלמעלה',
    'דד באג',
    'שכיבות סמיכה רגילות',
  ])
    expect(home).toContain(name)
  // In a gym, the usual exercises stay, and those for the named equipment join them.
  const gym = list('דגש חזה, חדר כושר עם קטלבלים')
  for (const name of ['לחיצת רגליים במכונה', 'סווינג עם קטלבל']) expect(gym).toContain(name)
  // `exampleNames` and `buildExerciseList` must get the same library and request. Otherwise the
  // example could show a name that the list doesn't allow.
  for (const request of ['בבית עם גומיות', 'מסה, חדר כושר']) {
    const example = exampleNames(fileLibrary, request)
    expect(buildPlanPrompt({ example })).toContain(`"name":"${example[0]}"`)
    expect(example).toHaveLength(2)
    for (const name of example) expect(list(request)).toContain(name)
  }
})

test('a library that is still loading is not shown as an empty list', () => {
  for (const library of [[], null])
    expect(buildExerciseList(library, 'חזה')).toBe('## מאגר תרגילים\n(טוען...)')
})

test('the request comes before the rules, and rules for files and powerlifting are included only when they apply', () => {
  const request = {
    prompt: 'מסה ל-4 ימים',
    pickerLine: '4 אימונים בשבוע',
    templateSection: templateSection('יום א חזה'),
    exerciseList: 'רשימת השמות',
  }
  const plain = buildPlanPrompt(request)
  const full = buildPlanPrompt({ ...request, hasFile: true, isForPowerlifting: true })
  // One phrase for each section under test, in the order in which the sections must appear.
  const inOrder = [
    '"מסה ל-4 ימים"',
    '4 אימונים בשבוע',
    'מקור האמת',
    'חוקי ברזל',
    'PL-11',
    'רשימת השמות',
    'PUSH · LEGS · PULL · PUSH',
    'linked_next',
  ]
  const positions = inOrder.map((text) => full.indexOf(text))
  expect(positions).toEqual(positions.toSorted((a, b) => a - b))
  // A phrase that isn't found has position -1. As the positions ascend, a first one above 0 proves
  // that all were found.
  expect(positions[0]).toBeGreaterThan(0)
  // The plain prompt lacks only the rules for files and those for powerlifting.
  expect(inOrder.filter((text) => !plain.includes(text))).toEqual([inOrder[2], inOrder[4]])
  // A file is copied as it is, not fitted to the coach's default week.
  const template = '## תבנית ברירת מחדל — חובה לפעול לפיה:\nיום א חזה'
  expect([plain, full].map((prompt) => prompt.includes(template))).toEqual([true, false])
})

test('the trainee’s injuries are the last word, also after the rules for powerlifting', () => {
  // Covers a note with a line break, a blank one and an entry that isn't a record. Only the two
  // real notes may reach the prompt.
  const injuries = [{ note: 'כאב בכתף\nשמאל', by: 'client' }, { note: ' ' }, 'x', { note: 'ברך' }]
  const prompt = buildPlanPrompt({ isForPowerlifting: true, health: injuryLines(injuries) })
  // The line break within a note becomes a space, so each injury stays on its own marked line. The
  // `$` proves that nothing follows them.
  expect(prompt).toMatch(/\nפציעות ומגבלות .+\n.+\n\| כאב בכתף שמאל\n\| ברך$/)
  // Without injuries the heading is left out too, not just its lines.
  expect(buildPlanPrompt({ health: injuryLines(null) })).not.toContain('## לפני הכול')
})
