import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { createAccount, setPassword } from '../backend/identity/accounts.ts'
import { signIn } from '../backend/identity/sessions.ts'
import { readSettings } from '../backend/settings.ts'
import { offerOf } from '../domain/nutrition/alternatives.ts'
import { type FoodRow, fileFoods, withOwnFoods } from '../domain/nutrition/foods.ts'
import { stripNonMeals } from '../domain/nutrition/menu.ts'
import { rowsOfMeal, swapKey, tilesIn } from '../public/dashboard/food/day/tiles.ts'
import { type TestDatabase, testDatabase } from '../tests/database.ts'
import { closeExample } from './close.ts'
import { roni } from './coaches.ts'
import { type ExampleAccount, fillExample, isEmpty } from './example.ts'

// There is no page to read them from.
vi.mock('../public/settings.ts', () => ({ settings: { backendUrl: 'http://127.0.0.1' } }))

const dataDir = mkdtempSync(join(tmpdir(), 'example-'))
let db: TestDatabase
let accounts: ExampleAccount[]

beforeAll(async () => {
  db = await testDatabase()
  expect(await isEmpty(db.sql)).toBe(true)
  accounts = await fillExample(db.sql, readSettings({ DATA_DIR: dataDir, DATABASE_URL: db.url }))
})

afterAll(async () => {
  await db.close()
  rmSync(dataDir, { recursive: true })
})

test('only its owner can read the file with the accounts, and each account exists', async () => {
  const file = join(dataDir, 'accounts.json')
  expect(statSync(file).mode & 0o777).toBe(0o600)
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual(accounts)
  const stored = await db.sql`select email from identity.accounts`
  expect(stored.map(({ email }) => email).sort()).toEqual(accounts.map(({ email }) => email).sort())
  expect(await isEmpty(db.sql)).toBe(false)
})

test('the senior coach’s lobby shows a trainee in every state', async () => {
  const statuses = await db.as(
    roni,
    (sql) => sql`select distinct status from (
      select distinct on (client_email) status from client_packages order by client_email, created_at desc) newest`,
  )
  expect(statuses.map(({ status }) => status).sort()).toEqual(['active', 'expired', 'expiring', 'pending'])
})

test('trainees are offered and log the same foods, amounts and calories that their coach reads', async () => {
  const file = fileFoods(JSON.parse(readFileSync('public/data/food_all.json', 'utf8')))
  const foodsFor = (who: string, coach: string) =>
    db.as(who, async (sql) => {
      const own = await sql<
        FoodRow[]
      >`select id, name, calories::float, protein::float, carbs::float, fat::float,
        unit_g::float from coach_foods where coach_email = ${coach}`
      return withOwnFoods(file, own)
    })
  const menus = await db.sql`select client_email as trainee, coach_email as coach, plan
    from nutrition_plans join clients on email = client_email`
  let offered = 0
  for (const { trainee, coach, plan } of menus) {
    const [coachs, trainees] = [await foodsFor(coach, coach), await foodsFor(trainee, coach)]
    for (const meal of stripNonMeals(plan).plan)
      for (const [index, item] of meal.items.entries())
        for (const { name } of item.alternatives ?? []) {
          const read = offerOf(item, name, coachs)!
          const swaps = new Map([[swapKey(0, index), offerOf(item, name, trainees)!]])
          const [tile] = tilesIn([meal], () => true, { picks: new Map(), swaps }, [])
          const logged = rowsOfMeal(tile!, '2026-12-25')[index]
          const { grams, calories, protein } = read
          expect(logged).toMatchObject({ food_name: name, grams, calories, protein })
          expect(Math.abs(calories - item.calories), `${name} instead of ${item.food}`).toBeLessThan(6)
          offered++
        }
  }
  expect(offered).toBeGreaterThan(100)
})

test('nobody who signed the health declaration is asked for it again', async () => {
  expect(
    await db.sql`select email from clients join signed_documents on client_email = email
    where signed_at < agreed_at`,
  ).toEqual([])
})

test('nothing is dated in the future, and every chat is with the trainee’s current coach', async () => {
  const happened = await db.sql<{ table: string }[]>`
    select table_name as table from information_schema.columns
    where table_schema = 'public' and column_name = 'created_at'
      and table_name in (select table_name from information_schema.tables where table_type = 'BASE TABLE')`
  for (const { table } of happened) {
    const [row] = await db.sql`select count(*)::int as early from ${db.sql(table)} where created_at > now()`
    expect(row, table).toEqual({ early: 0 })
  }
  expect(
    await db.sql`select client_email from messages m join clients c on c.email = client_email
      where m.coach_email <> c.coach_email`,
  ).toEqual([])
})

test('when a trial copy is started for real use, its example accounts can’t sign in any more, but real people can', async () => {
  const settings = readSettings({ DATA_DIR: dataDir, NODE_ENV: 'production' })
  const backend = { settings, sql: db.sql }
  const enter = ({ email, password }: Pick<ExampleAccount, 'email' | 'password'>) =>
    signIn(backend, email, password, () => null).then(
      () => true,
      () => false,
    )
  // An owner with a real address and the printed password, and a coach with a password of their own.
  const owner = { ...accounts[0]!, email: 'owner@coaching.example' }
  await db.sql`update identity.accounts set email = ${owner.email} where email = ${accounts[0]!.email}`
  writeFileSync(join(dataDir, 'accounts.json'), JSON.stringify([owner, ...accounts.slice(1)]))
  const real = { email: 'coach@coaching.example', password: 'a real one' }
  await createAccount(db.sql, real.email, real.password, real.email)
  expect([await enter(owner), await enter(accounts[1]!), await enter(real)]).toEqual([true, true, true])

  expect(await closeExample(db.sql, settings)).toEqual([expect.stringContaining("example's people")])
  for (const account of [owner, ...accounts])
    expect([account.email, await enter(account)]).toEqual([account.email, false])
  expect(
    await db.sql`select email from identity.sessions join identity.accounts a on a.id = account_id`,
  ).toEqual([{ email: real.email }])
  await setPassword(db.sql, owner.email, 'a new one', owner.email)
  await closeExample(db.sql, settings)
  expect([await enter({ ...owner, password: 'a new one' }), await enter(real)]).toEqual([true, true])
})
