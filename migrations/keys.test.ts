/**
 * Draws the table of keys and relations. After each history, it asks which keys open her account, and which coaches read what
 * she logs: nobody but those whom she chose, the platform's owner, and whoever lent her a password while nobody else shares
 * anything with her.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { addAnyRow, columnsOf } from '../tests/any-table.ts'
import { smallWorld } from '../tests/database.ts'
import { coach, deviceOf, otherCoach, owner, trainee } from '../tests/people.ts'

const db = await smallWorld()
/**
 * Holds her current address, not a constant one: `move` reassigns it halfway through a history.
 * The steps and helpers below read it when they run, so after a change of address they go on with
 * the new one.
 */
let her: string
let number = 0
beforeEach(() => {
  // Runs before each test, and each row of the table is a test of its own, so no two histories
  // share an address and rows left by an earlier one can't count for the next. The first test gets
  // her-1, the second her-2.
  her = `her-${++number}@example.test`
})

/**
 * Wide enough to hold the dates used further down: the log of 2026-03-01, the class of 2099-01-01
 * and the meeting of 2099-03-01.
 */
const period = { coaching_start: '2026-01-01', coaching_end: '2099-12-31' }
const add = (me: string) =>
  db.as(me, (sql) => sql`insert into clients ${sql({ email: her, coach_email: me, ...period })}`)
/**
 * A delete that matches no row raises no error, so this step passes even when there was nothing to
 * remove; the table's expected keys and readers show what it did.
 */
const remove = (me: string) => db.as(me, (sql) => sql`delete from clients where email = ${her}`)
/**
 * Takes `coach_email` from the clients row that she can see, so the answer names whoever stands in
 * that row at the moment. With no visible row the result is undefined, and the steps that expect
 * 'agreed' or 'declined' fail instead of passing silently.
 */
const answer = (me: string, agrees: boolean, key?: string) =>
  db.as(
    me,
    async (sql) => (await sql`select answer_coach(coach_email, ${agrees}) as said from clients`)[0]?.said,
    key,
  )
const appoint = (me: string) =>
  db.as(me, (sql) => sql`insert into coach_deputies ${sql({ senior_email: me, deputy_email: her })}`)
/**
 * Takes finished SQL text, so its callers quote the addresses into the string themselves. That
 * works because the addresses built here hold no quote marks.
 */
const asOwner = (question: string) => db.as(owner, (sql) => sql.unsafe(question))

/** What can happen to her. Each step is done by the person who would do it, with their rights. */
const steps: Record<string, (keys: Keys) => Promise<unknown>> = {
  'Ron adds her': () => add(coach),
  'Ron removes her': () => remove(coach),
  'Michal adds her': () => add(otherCoach),
  'Michal removes her': () => remove(otherCoach),
  'she says yes': async ({ own }) => expect(await answer(her, true, own)).toBe('agreed'),
  'she says no': async ({ own }) => expect(await answer(her, false, own)).toBe('declined'),
  'the owner gives her to Michal': () =>
    asOwner(`update clients set coach_email = '${otherCoach}' where email = '${her}'`),
  'the owner says yes for her': () => asOwner(`select agree_for('${her}', '${otherCoach}')`),
  'Ron asks her to be his deputy': () => appoint(coach),
  'Michal asks her to be her deputy': () => appoint(otherCoach),
  'she agrees to work': ({ own }) => db.as(her, (sql) => sql`select agree_as_deputy()`, own),
  'Ron lets her go': () => db.as(coach, (sql) => sql`delete from coach_deputies where deputy_email = ${her}`),
  'she signs up as a coach': () =>
    db.as(her, (sql) => sql`insert into coaches (email, role) values (${her}, 'pending')`),
  'the owner promotes her': () =>
    asOwner(`select set_coach_role('${her}', 'senior', (select role from coaches where email = '${her}'))`),
  'the owner makes her a coach': () =>
    asOwner(`insert into coaches (email, role) values ('${her}', 'senior')`),
  'the owner demotes her': () => asOwner(`select set_coach_role('${her}', 'regular', 'senior')`),
  'the owner gives her a trainee': () =>
    asOwner(`update clients set coach_email = '${her}' where email = '${trainee}'`),
  'she asks for the self-serve track': () =>
    db.as('guest', (sql) => sql`select request_freelancer('x', ${her}, null, null, 'v1')`),
  'the owner approves it': () => asOwner(`select approve_freelancer('${her}')`),
  'she comes by a mailed link': () => db.sql`select identity.receive_owner(${her})`,
  'she changes her address': () => move(true),
  'Ron corrects her address': () => move(false),
  'half a day passes': () => db.sql`update identity.sessions set ends_at = ends_at - interval '12 hours'`,
  'the owner enters her into Michal’s studio': () =>
    asOwner(`insert into clients (email, studio_owner_email, coaching_start, coaching_end)
      values ('${her}', '${otherCoach}', '2026-01-01', '2099-12-31')
      on conflict (email) do update set studio_owner_email = excluded.studio_owner_email`),
  'Michal’s studio removes her': () => db.as(otherCoach, (sql) => sql`select remove_from_studio(${her})`),
  'she gets the site’s leads': () => db.sql`update private.settings set brand_coach = ${her}`,
  'Ron’s studio hires her': () =>
    db.sql`insert into studio_coaches ${db.sql({ studio_owner_email: coach, coach_email: her })}`,
}

/** As `rename_client_email` does; here also for people without rows. */
async function move(byHerself: boolean) {
  const email = `new-${her}`
  // The flag tells a change of her own from a coach's correction. Right afterwards both leave the
  // same keys open in the table; the row with the correction and then half a day shows her own key
  // closed and the lender's still open.
  await db.sql`select private.move_address(${her}, ${email}, ${byHerself})`
  // Must follow the move: later steps, `opening` and `readers` have to ask about the new address.
  // The keys stay the ones issued under the old address, which is how the table shows whether they
  // were carried over.
  her = email
}

type Keys = Record<'own' | 'Ron' | 'Michal' | 'owner', string>

/**
 * Signs in four times for one address: once with her own password (no lender), then once with a
 * password lent by each coach and by the platform. Call it before the history runs, because the
 * tests ask what later events do to sessions that already exist.
 */
async function keysOf(email: string): Promise<Keys> {
  const of = (lender: string | null) => deviceOf(db, email, lender)
  // The order of these properties is the order in which `opening` lists them, so the table must
  // write 'own Ron Michal owner' in just this sequence.
  return {
    own: await of(null),
    Ron: await of(coach),
    Michal: await of(otherCoach),
    owner: await of('platform'),
  }
}

async function opening(keys: Keys): Promise<string> {
  const open: string[] = []
  for (const [name, key] of Object.entries(keys)) {
    // The callback does nothing, so the outcome depends on whether the key is accepted for her
    // present address. Only an error with the code TOKEN counts as closed; any other error counts
    // as open.
    const isOpen = await db.as(her, async () => true, key).catch((error) => error.code !== 'TOKEN')
    if (isOpen) open.push(name)
  }
  // If only the second coach's key is refused, this gives 'own Ron owner'; if all four are
  // refused, it gives the empty string that some rows expect.
  return open.join(' ')
}

async function readers(): Promise<string> {
  // Written directly through `db.sql`, not with her rights, so the log exists even when her own
  // key is closed or she has no coach. The conflict clause lets this run again for the same day.
  await db.sql`insert into workout_logs (client_email, log_date) values (${her}, '2026-03-01') on conflict do nothing`
  // Selecting no columns still returns one empty row per match, so the length tells whether this
  // person may see the log at all.
  const reads = async (who: string) =>
    (await db.as(who, (sql) => sql`select from workout_logs where client_email = ${her}`)).length > 0
  // A coach who can't read gives `false`, which the filter drops; with no readers the result is
  // the empty string.
  return [(await reads(coach)) && 'Ron', (await reads(otherCoach)) && 'Michal'].filter(Boolean).join(' ')
}

describe('which keys open her account, and who reads what she logs', () => {
  // Many rows differ from a neighbour by one step, which shows what that step changes. After one
  // coach has added and removed her, being added by another leaves the keys at 'own Ron owner'
  // with no reader; only her yes turns this into 'own Michal owner' and lets the new coach read.
  test.each<[history: string, keys: string, readers: string]>([
    ['', 'own Ron Michal owner', ''],
    ['Ron adds her', 'own Ron owner', 'Ron'],
    ['Ron adds her, Ron removes her', 'own Ron owner', ''],
    ['Ron adds her, Ron removes her, Ron adds her', 'own Ron owner', 'Ron'],
    ['Ron adds her, Ron removes her, Michal adds her', 'own Ron owner', ''],
    ['Ron adds her, Ron removes her, Michal adds her, she says no', 'own Ron owner', ''],
    ['Ron adds her, Ron removes her, Michal adds her, she says yes', 'own Michal owner', 'Michal'],
    [
      'Ron adds her, Ron removes her, Michal adds her, she says yes, Michal removes her, Ron adds her',
      'own Michal owner',
      '',
    ],
    ['Ron adds her, the owner gives her to Michal', 'own Michal owner', 'Michal'],
    ['Ron adds her, Ron removes her, the owner enters her into Michal’s studio', 'own Michal owner', ''],
    [
      'Ron adds her, Ron removes her, the owner enters her into Michal’s studio, Michal’s studio removes her',
      'own Michal owner',
      '',
    ],
    [
      'Ron adds her, the owner enters her into Michal’s studio, Ron removes her, Ron adds her',
      'own Ron owner',
      '',
    ],
    ['Ron asks her to be his deputy', 'own Ron Michal owner', ''],
    ['Ron asks her to be his deputy, she agrees to work', 'own Ron owner', ''],
    ['Ron asks her to be his deputy, she agrees to work, Ron lets her go', 'own Ron owner', ''],
    ['Ron asks her to be his deputy, she agrees to work, Ron adds her', 'own Ron owner', ''],
    ['Ron asks her to be his deputy, she agrees to work, Michal adds her', 'own Ron owner', ''],
    [
      'Ron asks her to be his deputy, she agrees to work, Michal adds her, she says yes',
      'own owner',
      'Michal',
    ],
    ['Ron asks her to be his deputy, Michal asks her to be her deputy, she agrees to work', 'own owner', ''],
    ['Ron adds her, Michal asks her to be her deputy', 'own Ron owner', 'Ron'],
    ['Ron adds her, Michal asks her to be her deputy, she agrees to work', 'own owner', ''],
    ['Ron’s studio hires her', 'own Ron owner', ''],
    ['Ron asks her to be his deputy, she agrees to work, she gets the site’s leads', 'own owner', ''],
    ['Ron’s studio hires her, Michal asks her to be her deputy, she agrees to work', 'own owner', ''],
    ['she signs up as a coach, Ron adds her', 'own Ron Michal owner', ''],
    ['Ron adds her, she signs up as a coach', 'own Ron owner', ''],
    ['Ron adds her, she signs up as a coach, the owner promotes her', 'own owner', ''],
    ['she signs up as a coach, the owner promotes her, the owner demotes her', 'own owner', ''],
    ['she signs up as a coach, the owner gives her a trainee', 'own owner', ''],
    ['Ron adds her, she comes by a mailed link', 'own Ron owner', 'Ron'],
    ['Ron adds her, Ron removes her, she comes by a mailed link', 'own owner', ''],
    ['she changes her address, Ron adds her', 'own Ron Michal owner', ''],
    ['she changes her address, she comes by a mailed link', '', ''],
    ['Ron adds her, she changes her address', 'own Ron owner', 'Ron'],
    ['she changes her address, the owner makes her a coach', '', ''],
    ['Ron adds her, she changes her address, the owner gives her to Michal', '', 'Michal'],
    ['Ron adds her, she changes her address, the owner enters her into Michal’s studio', '', 'Ron'],
    ['she changes her address, Michal adds her, the owner says yes for her', '', 'Michal'],
    ['Ron adds her, Ron corrects her address', 'own Ron owner', 'Ron'],
    ['Ron adds her, Ron corrects her address, half a day passes', 'Ron owner', 'Ron'],
    ['she asks for the self-serve track', 'own Ron Michal owner', ''],
    ['she asks for the self-serve track, the owner approves it', 'own owner', ''],
  ])('%s: %s', async (history, open, reading) => {
    const keys = await keysOf(her)
    // Steps run one after another, since each builds on the rows left by the last. The split is on
    // a comma and a space, so a step's name can't contain that pair. The empty history gives no
    // steps, and a misspelt step throws because there is no function to call.
    for (const step of history.split(', ').filter(Boolean)) await steps[step]!(keys)
    expect([await opening(keys), await readers()]).toEqual([open, reading])
  })
})

test('a coach who adds her while another removes her only asks, too', async () => {
  await add(coach)
  let adding: Promise<unknown>
  // The removal stays uncommitted while this callback runs, which is what makes the two coaches'
  // actions overlap.
  await db.as(coach, async (sql) => {
    await sql`delete from clients where email = ${her}`
    // Started but not awaited: it has to wait for the removal to commit, and awaiting it in here
    // would leave each side waiting for the other.
    adding = add(otherCoach)
    // Leaves only once some lock request is really waiting. Without this the removal could commit
    // before the insert began, and the test would merely repeat the table's row where one follows
    // the other.
    await expect.poll(() => db.sql`select from pg_locks where not granted`).not.toHaveLength(0)
  })
  await adding!
  // No reader at all, the same result as when the removal is over before the second coach adds
  // her.
  expect(await readers()).toBe('')
})

test('of what she shared with an earlier coach, a borrowed key reads only what her next coach reads too, in any table', async () => {
  const keys = await keysOf(her)
  const history = ['Ron adds her', 'Ron removes her', 'Michal adds her', 'she says yes']
  for (const step of history) await steps[step]!(keys)
  const columns = await columnsOf(db.sql)
  const names = (place: string) => columns.filter((column) => column.place === place).map(({ name }) => name)
  const coaches = ['coach_email', 'owner_email', 'senior_email']
  // Picks the tables from the schema itself: those with `client_email` and at least one coach
  // column, leaving out names with a dot. A new table of this shape is therefore tested without
  // being listed here. The set is needed because `columns` has an entry per column, not per table.
  const shared = [...new Set(columns.map(({ place }) => place))].filter(
    (place) =>
      !place.includes('.') &&
      names(place).includes('client_email') &&
      coaches.some((name) => names(place).includes(name)),
  )
  await db.sql.begin(async (sql) => {
    for (const place of shared) {
      // Fills each coach column that the table has with the earlier coach, so a table with both
      // `coach_email` and `owner_email` gets the same address in both.
      const ron = coaches.filter((name) => names(place).includes(name)).map((name) => [name, coach])
      // Clears her rows first, so that what is found later is the row planted here and not one
      // left by the history.
      await sql`delete from ${sql.unsafe(place)} where client_email = ${her}`
      // Dates the row back where the table has such a column, so that it belongs to the time
      // before her present coach.
      const before = ['signed_at', 'uploaded_at'].filter((name) => names(place).includes(name))
      await addAnyRow(sql, columns, place, {
        client_email: her,
        ...Object.fromEntries([...ron, ...before.map((name) => [name, '2026-01-01'])]),
      })
    }
    await sql`insert into storage.files (bucket, path, size, created_at)
      values ('body-photos', ${`${her}/1_0.jpg`}, 1, now() - interval '1 day')`
  })
  // Lists the places where this person, with this key, sees at least one row. The order is fixed:
  // the shared tables, then files, then debts, so two results can be compared as they are.
  const readable = (who: string, key?: string) =>
    db.as(
      who,
      async (sql) => {
        const found: string[] = []
        for (const place of shared)
          if ((await sql`select from ${sql.unsafe(place)} where client_email = ${her}`).length)
            found.push(place)
        if ((await sql`select from storage.files`).length) found.push('storage.files')
        if ((await sql`select from own_debts() where coach_email = ${coach}`).length) found.push('own_debts')
        return found
      },
      key,
    )
  const own = await readable(her, keys.own)
  const closed = ['messages', 'receipts', 'signed_documents', 'body_photos', 'storage.files', 'own_debts']
  // Proves that the closed places really hold something she can read herself; otherwise their
  // absence from the lists below would mean nothing.
  expect(own).toEqual(expect.arrayContaining(closed))
  // Keeps only what both she and her next coach can read, which is the most that a borrowed key
  // should show.
  const passedOn = (await readable(otherCoach)).filter((place) => own.includes(place))
  // Guards against an empty list, with which the two checks that follow would pass without proving
  // much.
  expect(passedOn).toEqual(expect.arrayContaining(['progress_entries', 'checkins']))
  expect(passedOn.filter((place) => closed.includes(place))).toEqual([])
  // Equality works in both directions: a borrowed key may show neither more nor less than the next
  // coach reads. The earlier coach's key isn't tried, as her yes has closed it.
  for (const key of [keys.Michal, keys.owner]) expect(await readable(her, key)).toEqual(passedOn)
})

test('a password from her coach doesn’t show what she paid to a studio that she has left', async () => {
  const keys = await keysOf(her)
  const punches = async (key: string) =>
    (await db.as(her, (sql) => sql`select from studio_punch_log`, key)).length
  await steps['Ron adds her']!(keys)
  await steps['the owner enters her into Michal’s studio']!(keys)
  await db.sql`insert into studio_punch_log ${db.sql({ owner_email: otherCoach, client_email: her, delta: 1 })}`
  // While she is in the studio the borrowed key does show the row, so the later zero comes from
  // her leaving.
  expect(await punches(keys.Ron)).toBe(1)
  await steps['Michal’s studio removes her']!(keys)
  // Her own key still finds the row, so the borrowed key's 0 means hidden, not deleted.
  expect([await punches(keys.Ron), await punches(keys.own)]).toEqual([0, 1])
})

test('a password from her next coach shows what she owes the studio where she still trains, but not its owner’s chat', async () => {
  const keys = await keysOf(her)
  await steps['Ron adds her']!(keys)
  // Makes her coach the owner of the studio too, so that after she is handed over the same person
  // is both her earlier coach and the owner of the studio where she trains.
  await db.sql`update coaches set role = 'studio_owner' where email = ${coach}`
  await db.sql`update clients set studio_owner_email = ${coach} where email = ${her}`
  // `seen` counts these rows without a filter, so the table is emptied to leave just the one
  // charge planted next.
  await db.sql`delete from client_debt_transactions`
  const theirs = { coach_email: coach, client_email: her }
  await db.sql`insert into client_debt_transactions ${db.sql({ ...theirs, type: 'charge', status: 'approved', amount: 90 })}`
  await db.sql`insert into receipts ${db.sql({ ...theirs, receipt_number: '1', amount: 5, receipt_date: '2026-01-01' })}`
  await db.sql`insert into messages ${db.sql({ ...theirs, sender_email: her, content: 'x' })}`
  // Changes only the coach; `studio_owner_email` still names the earlier one, and that is what
  // keeps the debts in view.
  await asOwner(`update clients set coach_email = '${otherCoach}' where email = '${her}'`)
  const seen = () =>
    db.as(
      her,
      async (sql) => [
        (await sql`select from client_debt_transactions`).length,
        (await sql`select from receipts`).length,
        (await sql`select balance::int from own_debts() where coach_email = ${coach}`).map(
          ({ balance }) => balance,
        ),
        (await sql`select from messages where coach_email = ${coach}`).length,
      ],
      keys.Michal,
    )
  // One transaction, one receipt, a balance of 90 and no messages. The balance is the approved
  // charge of 90; the receipt of 5 doesn't lower it.
  expect(await seen()).toEqual([1, 1, [90], 0])
  await asOwner(`update clients set studio_owner_email = null where email = '${her}'`)
  // Only the tie to the studio was cut in between, so that tie alone had kept the money visible to
  // the borrowed key.
  expect(await seen()).toEqual([0, 0, [], 0])
})

test('whoever teaches her classes or meets her as a deputy now, an earlier coach’s name hides nothing of her present coach’s', async () => {
  const keys = await keysOf(her)
  await steps['Ron adds her']!(keys)
  await db.sql`update coaches set role = 'studio_owner' where email = ${otherCoach}`
  const [slot] =
    await db.sql`insert into studio_slots ${db.sql({ owner_email: otherCoach, coach_email: coach, slot_start: '2099-01-01' })} returning id`
  // The booking carries the earlier coach's name as teacher, but the studio belongs to her next
  // coach.
  const place = { slot_id: slot!.id, owner_email: otherCoach, client_email: her, coach_email: coach }
  await db.sql`insert into studio_bookings ${db.sql(place)}`
  const meeting = { coach_email: coach, client_email: her, starts_at: '2099-03-01T10:00Z' }
  await db.sql`insert into coach_meetings ${db.sql({ ...meeting, topic: 'before' })}`
  await asOwner(
    `update clients set coach_email = '${otherCoach}', studio_owner_email = '${otherCoach}' where email = '${her}'`,
  )
  // Differs from the first meeting only in its topic and in being inserted after the handover.
  // Both have the same `starts_at`, so the time of the meeting can't be what tells them apart.
  await db.sql`insert into coach_meetings ${db.sql({ ...meeting, topic: 'now' })}`

  const seen = (who: string, key?: string) =>
    db.as(
      who,
      async (sql) => ({
        places: (await sql`select from studio_bookings where client_email = ${her}`).length,
        meetings: (await sql`select topic from coach_meetings where client_email = ${her}`).map(
          ({ topic }) => topic,
        ),
      }),
      key,
    )
  for (const key of [keys.Michal, keys.owner])
    expect(await seen(her, key)).toEqual({ places: 1, meetings: ['now'] })
  expect(await seen(otherCoach)).toEqual({ places: 1, meetings: ['now'] })
  // Her own key still shows both, so the earlier meeting is hidden from the others, not gone.
  expect((await seen(her, keys.own)).meetings).toEqual(['before', 'now'])
  const cancelled = await db.as(
    otherCoach,
    (sql) => sql`update coach_meetings set status = 'cancelled' where topic = 'now'`,
  )
  // An update that may not touch the row would raise no error and count 0, so the count is what
  // proves that her present coach can cancel a meeting bearing another's name.
  expect(cancelled.count).toBe(1)
  await asOwner(`update clients set studio_owner_email = null where email = '${her}'`)
  // The other coach still coaches her here; leaving the studio alone hides the booking from the
  // borrowed key.
  expect((await seen(her, keys.Michal)).places).toBe(0)
})
