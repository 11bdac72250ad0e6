/*
 * Tests how a deputy's proposed training plan or menu is stored, archived, merged or refused when
 * decide_proposal is called. A test usually stores a current plan with store, adds a proposal as
 * the deputy with propose, and decides it as the coach with decide, then reads the tables
 * directly. The plan and proposal tables are emptied before each test, but clients isn't, so
 * changes to the trainee's own row outlive the test that makes them.
 */
import { beforeEach, expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, trainee } from '../tests/people.ts'

const db = await smallWorld()

beforeEach(() => db.sql`truncate pending_changes, training_plans, nutrition_plans`)

const days = (...names: string[]) => names.map((day) => ({ day, exercises: [] }))

/**
 * Inserts as the deputy, so the deputy's own permissions apply. Fields in more come after the
 * defaults and can add is_new, avoid or plan_seen. The id is cast to int so that it arrives as a
 * number.
 */
async function propose(kind: string, payload: unknown, more: object = {}): Promise<number> {
  const row = { client_email: trainee, senior_email: coach, deputy_email: deputy, kind, ...more }
  const [{ id }] = (await db.as(
    deputy,
    (sql) =>
      sql`insert into pending_changes ${sql({ ...row, payload: sql.json(payload as never) })} returning id::int`,
  )) as unknown as [{ id: number }]
  return id
}
/**
 * Resolves to 'ok', 'changed' or 'decided', and rejects when the caller has no permission or the
 * plan is invalid. With seen left null, an existing plan is replaced without comparing its
 * version.
 */
const decide = (
  id: number,
  approve = true,
  seen: string | null = null,
  me = coach,
  targets: object | null = null,
) =>
  db.as(
    me,
    async (sql) =>
      (await sql`select decide_proposal(${id}, ${approve}, ${seen}, ${targets as never}) as answer`)[0]!
        .answer,
  )
const store = (table: string, row: object) =>
  db.sql`insert into ${db.sql(table)} ${db.sql({ client_email: trainee, ...row })}`
/**
 * The time and date of archiving depend on when the test runs, so only their form is checked: a
 * UTC time ending in Z, and a label with a date such as 5.3.2026.
 */
const archivedAt = expect.stringMatching(/^\d{4}-\d\d-\d\dT[\d:.]+Z$/)
const label = expect.stringMatching(/^לפני הצעת deputy · \d{1,2}\.\d{1,2}\.\d{4}$/)

test('an approved plan replaces the stored one, which joins its own archive without pushing out older plans', async () => {
  // With 24 blocks already archived, the result must hold 25: the old ones in their order, then
  // the replaced plan. The archive inside the proposal is ignored, so a deputy's outdated copy
  // can't overwrite the trainee's history.
  const blocks = Array.from({ length: 24 }, (_, n) => ({ label: `${n}`, days: [] }))
  await store('training_plans', { plan: db.sql.json({ active: days('A'), archive: blocks }) })
  const id = await propose('training_plan', { active: days('B'), archive: [{ label: 'העתק ישן' }] })
  expect(await decide(id)).toBe('ok')
  const [{ plan }] = (await db.sql`select plan from training_plans`) as unknown as [
    { plan: { active: unknown; archive: unknown[] } },
  ]
  expect(plan.active).toEqual(days('B'))
  expect(plan.archive).toEqual([...blocks, { label, archived_at: archivedAt, days: days('A') }])
  expect(await db.sql`select status, decided_at is not null as told from pending_changes`).toEqual([
    { status: 'approved', told: true },
  ])
})

// With no stored plan, or one whose active list is empty, nothing is added to the archive. A bare
// list of days counts as the active plan and is archived like one.
test.each([
  ['no plan yet', undefined, []],
  [
    'an older plan that is a bare list of days',
    days('A'),
    [{ label, archived_at: archivedAt, days: days('A') }],
  ],
  [
    'a plan without days but with an archive',
    { active: [], archive: [{ label: 'שלי' }] },
    [{ label: 'שלי' }],
  ],
])('approving a proposal builds the right archive: %s', async (_case, plan, archive) => {
  if (plan) await store('training_plans', { plan: db.sql.json(plan) })
  expect(await decide(await propose('training_plan', { active: days('B') }))).toBe('ok')
  expect(await db.sql`select plan from training_plans`).toEqual([{ plan: { active: days('B'), archive } }])
})

test('an approved menu keeps the targets unless it is a new one, and an empty menu isn’t archived', async () => {
  await db.sql`update clients set target_calories = 2000, target_fat = null where email = ${trainee}`
  // The stored menu is empty, so the first approval archives nothing. The second archives the
  // breakfast menu with the calorie and day targets that applied to it, including the null for
  // fat.
  await store('nutrition_plans', { plan: db.sql.json([]), day_targets: db.sql.json({ rest: 1800 }) })
  await decide(await propose('nutrition_plan', [{ meal: 'בוקר' }]))
  await decide(await propose('nutrition_plan', [{ meal: 'ערב' }]))
  expect(await db.sql`select plan, archive, day_targets from nutrition_plans`).toEqual([
    {
      plan: [{ meal: 'ערב' }],
      archive: [
        {
          label,
          archived_at: archivedAt,
          plan: [{ meal: 'בוקר' }],
          targets: expect.objectContaining({ calories: 2000, fat: null }),
          day_targets: { rest: 1800 },
        },
      ],
      day_targets: { rest: 1800 },
    },
  ])
  // A new menu clears day_targets and takes the targets given with the decision. The replaced menu
  // keeps rest: 1800 in its archive entry, which is index 1 because breakfast is index 0. The
  // last, ordinary proposal then leaves the cleared day targets, the new calories and the avoid
  // list as they are.
  const id = await propose('nutrition_plan', [{ meal: 'לילה' }], { is_new: true, avoid: ['אגוזים'] })
  await decide(id, true, null, coach, { target_calories: 1900, target_fat: 70 })
  await decide(await propose('nutrition_plan', [{ meal: 'ערב' }]))
  const [menu] = await db.sql`select archive->1->'day_targets' as archived, day_targets as now, avoid,
    target_calories::int as calories, target_fat::int as fat from nutrition_plans join clients on email = client_email`
  expect(menu).toEqual({ archived: { rest: 1800 }, now: null, avoid: ['אגוזים'], calories: 1900, fat: 70 })
})

test('an approved proposal loses no allergy that the menu has got since', async () => {
  await store('nutrition_plans', { plan: db.sql.json([]), avoid: ['אגוזים', 'חלב'] })
  // Read as text because PostgreSQL keeps microseconds, which a JavaScript Date would cut to
  // milliseconds, and the value must match the stored version exactly.
  const [seen] = await db.sql`select updated_at::text as at from nutrition_plans`
  const avoid = async () => (await db.sql`select avoid from nutrition_plans`)[0]!.avoid
  const older = await propose('nutrition_plan', [{ meal: 'א' }], { avoid: ['חלב', 'דגים'] })
  const menu = [{ meal: 'ב' }]
  // plan_seen matches the stored menu, so the deputy's list replaces the stored one and the second
  // word goes.
  await decide(await propose('nutrition_plan', menu, { avoid: ['אגוזים'], plan_seen: seen!.at }))
  expect(await avoid()).toEqual(['אגוזים']) // the deputy has taken a word away
  // This proposal carries no plan_seen, so its list is merged: the one stored word stays first,
  // and the two proposed words follow it.
  await decide(older)
  expect(await avoid()).toEqual(['אגוזים', 'חלב', 'דגים'])
})

test('what a rejected menu says that the trainee doesn’t eat is stored if the senior coach wants it', async () => {
  // The calls below build on each other within one test. A rejection creates no row unless the
  // coach keeps the list and there is one. The row it then creates has a null plan, and a later
  // list is added without duplicating or dropping words.
  const reject = async (keeps: boolean, avoid: string[] | null) => {
    const id = await propose('nutrition_plan', [{ meal: 'א' }], { avoid })
    await db.as(coach, (sql) => sql`select decide_proposal(${id}, false, p_keeps_avoided => ${keeps})`)
    return [...(await db.sql`select plan, avoid from nutrition_plans`)]
  }
  expect(await reject(false, ['אגוזים'])).toEqual([])
  expect(await reject(true, null)).toEqual([])
  expect(await reject(true, ['אגוזים'])).toEqual([{ plan: null, avoid: ['אגוזים'] }])
  expect(await reject(true, ['חלב'])).toEqual([{ plan: null, avoid: ['אגוזים', 'חלב'] }])
})

test('a proposal is decided once, even from two panels, and never replaces an unseen plan', async () => {
  await store('training_plans', { plan: db.sql.json({ active: days('A') }) })
  const id = await propose('training_plan', { active: days('B') })
  // The answer 'changed' leaves the proposal open, so the same id can still be decided below.
  expect(await decide(id, true, '2020-01-01')).toBe('changed')
  const [seen] = await db.sql`select to_json(updated_at) as at from training_plans`
  // Either call may win, so the answers are sorted before comparing. One gets 'ok' and the other
  // 'decided'.
  expect((await Promise.all([decide(id, true, seen!.at), decide(id, false)])).sort()).toEqual([
    'decided',
    'ok',
  ])
  expect(await decide(id)).toBe('decided')
  const blocks =
    await db.sql`select jsonb_array_length(plan -> 'archive') as count from training_plans where plan -> 'archive' <> '[]'`
  const [row] = await db.sql`select status from pending_changes`
  // The stored plan has to agree with the winner: one archived block if the approval came first,
  // and no matching row if the rejection did.
  expect(blocks.map(({ count }) => count)).toEqual(row!.status === 'approved' ? [1] : [])
})

const exercise = {
  name: 'סקוואט',
  sets: [{ reps_min: 8, set_type: null }],
  linked_next: true,
  cues: null,
  more: 'x',
}
const item = {
  food: 'אורז',
  quantity: '100 גרם',
  calories: 130,
  alternatives: [{ food_id: 1, name: 'פתיתים' }],
}
// Text fields must not hold objects: turning { toString: 1 } into a string throws in JavaScript,
// and this applies even to an unknown key such as more. A null muscles field is accepted, but a
// null inside the list isn't. An archive of 5 passes, since the proposal's archive isn't stored.
test.each<[string, unknown, boolean]>([
  ['training_plan', [{ day: 'A', muscles: ['חזה'], exercises: [exercise], est_min: 50 }], true],
  ['training_plan', { active: [{ name: 'A', muscles: null }], archive: 5 }, true],
  ['training_plan', [{ day: 'A', muscles: 5 }], false],
  ['training_plan', [{ day: 'A', muscles: [null] }], false],
  ['training_plan', [{ day: { toString: 1 } }], false],
  ['training_plan', [{ exercises: [{ ...exercise, sets: [3] }] }], false],
  ['training_plan', [{ exercises: [{ ...exercise, more: { toString: 1 } }] }], false],
  ['training_plan', [null], false],
  ['nutrition_plan', [{ meal: 'בוקר', items: [item], variants: [{ label: '2', items: [item] }] }], true],
  ['nutrition_plan', [{ meal: 'בוקר', items: {} }], false],
  ['nutrition_plan', [{ meal: 'בוקר', items: [{ ...item, alternatives: ['פתיתים'] }] }], false],
  ['nutrition_plan', [{ meal: 'בוקר', items: [], variants: [{ label: '2', items: 'x' }] }], false],
])('%s %j can be rendered and is stored: %s', async (kind, payload, fits) => {
  // The proposal itself is inserted without complaint even when its payload is malformed. The
  // check happens on approval.
  const decision = decide(await propose(kind, payload))
  if (fits) expect(await decision).toBe('ok')
  else await expect(decision).rejects.toThrow('תוכנית לא תקינה')
})

test('only the trainee’s coach can decide, and an invalid plan isn’t stored', async () => {
  // The failed approval leaves the proposal open, which the steps below rely on.
  const id = await propose('training_plan', { active: 'x' })
  await expect(decide(id)).rejects.toThrow('תוכנית לא תקינה')
  for (const me of [deputy, otherCoach, trainee])
    await expect(decide(id, false, null, me)).rejects.toThrow('אין הרשאה')
  await db.sql`update clients set coach_email = ${otherCoach} where email = ${trainee}`
  // The payload is still invalid, yet the error is about permission, so the caller is checked
  // before the plan. After the trainee moves to another coach, the former coach can no longer
  // approve but can still reject.
  await expect(decide(id)).rejects.toThrow('אין הרשאה למתאמן הזה')
  expect(await decide(id, false)).toBe('ok')
  // clients isn't emptied between tests, so the trainee must be given back to their coach.
  await db.sql`update clients set coach_email = ${coach} where email = ${trainee}`
})
