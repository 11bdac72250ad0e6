/** Presses of real pages over a connection that loses answers, and delivers requests late. */
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { connect } from '../backend/client/client.ts'
import { hasValues, storeRow } from '../public/rows/latest.ts'
import { isShownNow, once, storedBefore } from '../public/rows/once.ts'
import { smallWorld } from './database.ts'
import { coach, trainee } from './people.ts'
import { testServer } from './server.ts'

/**
 * All tests share this database and server. Only the notes are emptied between tests, so changes
 * to trainees, payments and expenses stay for the tests below.
 */
const db = await smallWorld()
const server = await testServer(db.url)
afterAll(() => server.stop())

/** `hangs`: the request reaches the server only when `arrive` is called, and the page has given it up by then. */
let line: 'works' | 'loses answers' | 'hangs'
/**
 * Holds the latest request that hung. Calling it delivers that request and gives the server's
 * answer.
 */
let arrive: () => Promise<Response>
const token = await server.tokenOf(coach)

const sb = connect({
  url: server.url,
  key: '',
  async fetch(address, init) {
    const headers = { ...init?.headers, authorization: `Bearer ${token}` }
    // The page's signal is dropped, so a page that gives up can't cancel a request that is already
    // under way.
    const send = () => fetch(address, { ...init, headers, signal: null })
    if (line === 'hangs') arrive = send
    // The server's answer is awaited before the error is thrown, so its work is done by the time
    // the press fails.
    if (line === 'loses answers') await send()
    if (line !== 'works') throw new Error('no answer')
    return send()
  },
})
/**
 * Mocks are moved above the other code of the module, so what they use must be hoisted too. Tests
 * change this object in place, because the mocked module is the object itself.
 */
const screen = vi.hoisted(() => ({ lastRead: 0, reloadShown: vi.fn(), answer: false }))
/** Opens a sheet that shows what is stored. */
function openSheet() {
  vi.stubGlobal('document', { querySelectorAll: () => [{}] })
  // One millisecond ahead, so the reading counts as later than a press made in this same moment.
  screen.lastRead = Date.now() + 1
}
vi.mock('../public/backend.ts', () => ({
  // A getter, because `sb` doesn't exist yet when the mocks are set up. It is looked up at each
  // use.
  get sb() {
    return sb
  },
}))
vi.mock('../public/rows/reading.ts', () => screen)
vi.mock('../public/ui/ask.ts', () => ({ ask: vi.fn(async () => screen.answer) }))
vi.mock('../public/ui/toast.ts', () => ({ toast() {} }))

beforeEach(async () => {
  line = 'works'
  Object.assign(screen, { lastRead: 0, answer: false })
  await db.sql`truncate client_notes`
})

const note = (body: string) => {
  const row = { client_email: trainee, coach_email: coach, body }
  return once(sb.from('client_notes').insert(row).returning('body'))
}
const notes = async () => (await db.sql`select body from client_notes order by id`).map(({ body }) => body)

/**
 * Takes a function, not a promise, since the request must start after the line has changed. The
 * line works again for the next press.
 */
async function lost<T>(how: typeof line, press: () => Promise<T>): Promise<T> {
  line = how
  const answer = await press()
  line = 'works'
  return answer
}

test('after a lost answer, the same press gets it, and a corrected one learns what is stored', async () => {
  expect((await lost('loses answers', () => note('450'))).error).toMatchObject({ status: 0 })
  // The repeated press gets the row of the first one. The list further down holds a single 450, so
  // nothing was stored twice.
  expect((await note('450')).data).toEqual([{ body: '450' }])

  await lost('loses answers', () => note('ביט'))
  const corrected = await note('ביט 450')
  // Other words can't pass as the same press. The correction is held back, and its error carries
  // the row that the page didn't know was stored.
  expect(corrected.error).toMatchObject({ code: 'stored_before' })
  expect(storedBefore(corrected)).toEqual([{ body: 'ביט' }])
  expect(screen.reloadShown).toHaveBeenCalled()
  expect(await notes()).toEqual(['450', 'ביט'])
  await note('ביט 450') // now the person has seen the first one
  expect(await notes()).toEqual(['450', 'ביט', 'ביט 450'])
})

test('a request that is still on its way stores nothing once the next press was made', async () => {
  await lost('hangs', () => note('450'))
  const late = arrive
  expect((await note('540')).error).toBeNull()
  // The newer press has made the older one void, so the server refuses it when it arrives at last.
  // Otherwise both 450 and 540 would be stored.
  expect((await late()).status).toBe(409)
  expect(await notes()).toEqual(['540'])
})

test('once the screen shows what was stored, the same words are a new press', async () => {
  await lost('loses answers', () => note('כן'))
  openSheet()
  expect((await note('כן')).data).toEqual([{ body: 'כן' }]) // the person was asked, and wants no second one
  expect(await notes()).toEqual(['כן'])

  await lost('loses answers', () => note('כן'))
  openSheet()
  screen.answer = true
  await note('כן')
  // One row is left from the first round, where the answer was no. The second round adds the row
  // whose answer was lost and the one the person agreed to, which makes three.
  expect(await notes()).toEqual(['כן', 'כן', 'כן'])

  await lost('loses answers', () => note('תזכורת'))
  // Moves the recorded presses three minutes back, instead of waiting. The same words then make a
  // second row.
  await db.sql`update private.presses set at = at - interval '3 minutes'`
  await note('תזכורת')
  expect(await notes()).toEqual(['כן', 'כן', 'כן', 'תזכורת', 'תזכורת'])
  await db.sql`delete from client_notes where body = 'תזכורת'`

  await lost('loses answers', () => note('450'))
  openSheet()
  // Without the open sheet, different words after a lost answer are held back, as in the first
  // test. Here the screen was read after the press, so they are stored at once.
  await note('540') // the person has deleted the first one, and writes it anew
  expect((await notes()).slice(-2)).toEqual(['450', '540'])
  await db.sql`delete from client_notes where body like '%0'`

  const message = () =>
    once(sb.from('client_notes').insert({ client_email: trainee, coach_email: coach, body: 'לא' }), {
      name: 'draft',
      again: false,
    })
  await lost('loses answers', message)
  // The name has to be the one given to `once` above. After this call the same message is a new
  // press, so it is stored twice.
  isShownNow('draft')
  await message()
  expect(await notes()).toEqual(['כן', 'כן', 'כן', 'לא', 'לא'])
})

test('presses for other people are independent, and of two that set a value the last one counts', async () => {
  await lost('loses answers', () => note('450'))
  const change = (phone: string) => once(sb.from('clients').update({ phone }).eq('email', trainee))
  await lost('loses answers', () => change('1'))
  await lost('loses answers', () => change('2'))
  // Both lost changes were stored, so the phone is 2 by now. Answering this press with the result
  // of the first change to 1 would leave the 2 in place.
  expect((await change('1')).error).toBeNull()
  const [row] = await db.sql`select phone from clients where email = ${trainee}`
  expect(row).toEqual({ phone: '1' })
})

test('a sum that the coach has just entered for the same trainee, on any device, is stored again only on request', async () => {
  const friend = 'friend@example.test'
  await db.sql`insert into clients ${db.sql({ email: friend, coach_email: coach, coaching_start: '2026-01-01', coaching_end: '2099-12-31' })}`
  const pay = (p_amount: number, p_note: string, p_client = trainee) =>
    once(sb.rpc('add_payment', { p_client, p_amount, p_note }))
  const paid = async () =>
    (await db.sql`select note from client_debt_transactions where type = 'payment' order by id`).map(
      ({ note }) => note,
    )
  const [phone, desk] = await Promise.all([pay(450, 'ביט'), pay(450, 'מזומן')])
  // Either device may come first, so the two are told apart by the error.
  const [stored, asked] = phone.error ? [desk, phone] : [phone, desk]
  expect(storedBefore(asked)).toEqual(stored.data)
  // The notes differ, yet only one payment is stored: the sum and the trainee decide, not the
  // note.
  expect(await paid()).toHaveLength(1)

  screen.answer = true
  expect((await lost('loses answers', () => pay(450, 'עוד אחד'))).error).toMatchObject({ status: 0 })
  await pay(450, 'עוד אחד')
  // The press with the lost answer and its repetition leave one more payment together, not two.
  expect((await paid()).slice(1)).toEqual(['עוד אחד'])

  // From here on the person would refuse a repetition, so all three payments must pass without a
  // question: another sum, another trainee, and the same sum eleven minutes later.
  screen.answer = false
  await pay(540, 'סכום אחר')
  await pay(450, 'מתאמן אחר', friend)
  await db.sql`update private.presses set at = at - interval '11 minutes'`
  await pay(450, 'אחר כך')
  expect((await paid()).slice(2)).toEqual(['סכום אחר', 'מתאמן אחר', 'אחר כך'])
})

test('only the same sum for the same purpose is a repetition, whatever the press is called', async () => {
  const spend = (category: string, options?: { name?: string; again?: string }) =>
    once(sb.from('coach_expenses').insert({ coach_email: coach, amount: 90, category }), options)
  expect([await spend('ציוד'), await spend('שכירות')]).toMatchObject([{ error: null }, { error: null }])
  // A different name doesn't hide the repetition, because sum and category are the same. Rent for
  // the same 90 passed above.
  expect((await spend('ציוד', { name: 'equipment' })).error).toMatchObject({ code: 'stored_before' })
  expect((await spend('ציוד', { again: 'כבר רשום' })).error).toMatchObject({ message: 'כבר רשום' })
  screen.answer = true
  expect((await spend('ציוד')).error).toBeNull()
  // Equipment, rent, and the equipment that the person confirmed. The two refused presses have
  // left nothing.
  expect(await db.sql`select from coach_expenses`).toHaveLength(3)
})

const trainees = () => db.sql`select * from clients where email = ${trainee}`
const read = async () => (await sb.from('clients').select().eq('email', trainee).one()).data!
const store = (goal: string, options: Parameters<typeof storeRow<'clients'>>[3]) =>
  storeRow('clients', { email: trainee }, { goal }, options)
const byAnother = (change: object, secondsAgo = 0) =>
  db.sql.begin(async (sql) => {
    // In this mode ordinary triggers don't run, so none of them can replace the `updated_at` given
    // here. It holds for this transaction only.
    await sql`set local session_replication_role = replica`
    const updated_at = new Date(Date.now() - secondsAgo * 1000)
    await sql`update clients set ${sql({ ...change, updated_at })} where email = ${trainee}`
  })
const ago = (seconds: number) => Date.now() - seconds * 1000

test('of two devices, the last press wins, and a delayed save never replaces a newer one', async () => {
  const follows = await read()
  await byAnother({ goal: 'מסה', height: 170 }, 60)
  // The page still follows the row as it was before the other device's change. The press is newer
  // than that change, so its goal wins, while the height of 170 from the other device stays.
  expect((await store('כוח', { follows })).data).toMatchObject([{ goal: 'כוח', height: 170 }])

  const newer = vi.fn()
  await byAnother({ goal: 'מסה' }, 60)
  // Pressed 120 seconds ago, but the goal was changed 60 seconds ago. The older press loses, and
  // `newer` receives the row that won.
  expect((await store('חיטוב', { follows, pressed: ago(120), newer })).error).toMatchObject({ status: 409 })
  expect(newer).toHaveBeenCalledWith(expect.objectContaining({ goal: 'מסה' }))
  expect(await trainees()).toMatchObject([{ goal: 'מסה' }])

  // It was late, but the other device has changed something else.
  const known = await read()
  await byAnother({ height: 171 })
  // The row is newer than the press, but its goal is still the one the page knew, so there is
  // nothing to lose and both changes stay.
  await store('חיטוב', { follows: known, pressed: ago(120) })
  expect(await trainees()).toMatchObject([{ goal: 'חיטוב', height: 171 }])
})

test('a save that arrives late replaces nothing, even if newer ones have returned to the old value', async () => {
  await store('כוח', {})
  const follows = await read()
  await lost('hangs', () => store('מסה', { follows }))
  const late = arrive
  await store('חיטוב', { follows })
  // The goal is back at the value that the hanging save follows. Comparing values alone would let
  // that save through, so its age must count as well.
  await store('כוח', { follows: await read() })
  expect(await (await late()).json()).toEqual([])
  expect(await trainees()).toMatchObject([{ goal: 'כוח' }])
})

test('a press wins over what another device has stored a moment before', async () => {
  const follows = await read()
  await byAnother({ goal: 'מסה' })
  // The page knows the server's time only roughly. The pause makes the press clearly the later
  // one.
  await wait(50)
  expect((await store('כוח', { follows })).data).toMatchObject([{ goal: 'כוח' }])
})

test('a page knows its own unanswered save, and can take it back', async () => {
  await byAnother({ goal: 'חיטוב' }, 60)
  const follows = await read()
  await lost('loses answers', () => store('מסה', { follows }))
  // The press is dated 30 seconds back, before the lost save reached the server. It still wins,
  // because the newer value is the page's own and not another device's.
  await store('כוח', { follows, pressed: ago(30) })
  expect(await trainees()).toMatchObject([{ goal: 'כוח' }])

  const now = await read()
  await lost('loses answers', () => store('מסה', { follows: now }))
  // The form still shows the old goal, so it sends no change. The lost save has stored another
  // goal, though, and that must be put back.
  await storeRow('clients', { email: trainee }, {}, { follows: now }) // to the form, nothing has changed
  expect(await trainees()).toMatchObject([{ goal: 'כוח' }])
})

test('further changes are made even if the row itself stays as it is', async () => {
  await db.sql`update clients set sessions_remaining = 5 where email = ${trainee}`
  // Not awaited here, since `storeRow` has to run it, even with no values to store.
  const also = [sb.rpc('correct_sessions', { p_client: trainee, p_shown: 5, p_holds: 7 })]
  expect(
    (await storeRow('clients', { email: trainee }, {}, { follows: await read(), also })).error,
  ).toBeNull()
  expect(await trainees()).toMatchObject([{ sessions_remaining: 7 }])
})

test('a row that is gone or refused stays as it is, and two devices create a first row only once', async () => {
  const follows = await read()
  const other = { email: 'other-trainee@example.test' }
  // This trainee belongs to another coach, so the signed-in one reaches no row. The result is
  // empty and not an error.
  expect(await storeRow('clients', other, { goal: 'כוח' }, { follows })).toEqual({ data: [], error: null })
  // The goal named here is the one stored now, so the condition holds and the save is left out.
  const unless = { goal: follows.goal }
  expect((await store('מסה', { follows, unless })).data).toEqual([])

  const day = { client_email: trainee, date: '2026-12-25' }
  // The values in `ifNew` count only when the row is created. The second weighing changes the
  // weight from 70 to 71, and must not put the morning note back over the evening one.
  const weigh = (weight: number) =>
    storeRow('progress_entries', day, { weight }, { ifNew: { coach_email: coach, notes: 'בוקר' } })
  await weigh(70)
  await db.sql`update progress_entries set notes = 'ערב'`
  await wait(50) // the page knows the server's time only as exactly as answers are fast
  expect((await weigh(71)).data).toMatchObject([{ weight: 71, notes: 'ערב' }])
})

test('documents are equal in any order of their keys, lists only in the same order', () => {
  const plan = { days: [{ title: 'א', sets: 3 }, { title: 'ב' }] }
  const days = [
    { sets: 3, title: 'א' },
    { title: 'ב', note: undefined },
  ]
  // The keys of the first day are in another order, and a note that is undefined counts as no
  // note.
  expect(hasValues({ plan }, { plan: { days } })).toBe(true)
  expect(hasValues({ plan }, { plan: { days: days.toReversed() } })).toBe(false)
  // A shorter list isn't equal either, even if the day in it matches one of the stored ones.
  expect(hasValues({ plan }, { plan: { days: days.slice(1) } })).toBe(false)
})
