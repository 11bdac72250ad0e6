/*
 * Checks what the database does with everything stored under a person's address when that address
 * changes or the account is deleted. The tests call the SQL functions for this as a trainee,
 * coach, deputy, owner, guest or the server, and then look into the tables directly through
 * `db.sql`, which also prepares the rows. Some tests go through all columns that hold an address,
 * so a new column can't be forgotten unnoticed; others check who may do what, which addresses
 * count as taken, and what happens when changes meet. Each test gets a database of its own with
 * the same people in it.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { addAnyRow, type Column, columnsOf } from '../tests/any-table.ts'
import { type TestDatabase, testDatabase } from '../tests/database.ts'
import {
  addPeople,
  coach,
  deputy,
  deviceOf,
  otherCoach,
  otherTrainee,
  owner,
  studioCoach,
  trainee,
} from '../tests/people.ts'

let db: TestDatabase
// Vitest runs the function returned here after the test, which closes that test's database. Tests
// may therefore leave any rows behind.
beforeEach(async () => {
  db = await testDatabase()
  await addPeople(db)
  return () => db.close()
})

const renamed = 'new@example.test'
/**
 * `me` is who asks. The tests in which trainees change their own address don't use this helper, as
 * they pass `true` as a third argument to the SQL function.
 */
const renameClient = (me: string, from: string | null, to: string | null) =>
  db.as(me, (sql) => sql`select rename_client_email(${from}, ${to})`)
/**
 * Runs as the server because the function is closed to other callers, even to the coach whose
 * address it is.
 */
const renameCoach = (from: string, to: string) =>
  db.as('server', (sql) => sql`select rename_coach_email(${from}, ${to})`)

/**
 * Gives names such as "clients.email", in the same form as the suspects below. Columns marked as
 * links are left out, since the tests write a bare address into each column of this set.
 */
const movedColumns = async () => {
  const rows =
    await db.sql`select place || '.' || name as name from private.address_columns where not is_link`
  return new Set(rows.map((row) => row.name as string))
}

describe('a new address', () => {
  test('covers every column that names a person', async () => {
    const moved = await movedColumns()
    // Finds columns by name alone, so that one missing from the list in the database is noticed. A
    // text column called "created_by" would be a suspect through `_by$`, while one called "by_day"
    // would not.
    const suspects = (await columnsOf(db.sql))
      .filter(
        ({ name, type }) => type === 'text' && /mail|_by$|author|_ref$|sender|user|owner|who/.test(name),
      )
      .map(({ place, name }) => `${place}.${name}`)
    // These are the suspects that a new address leaves alone. A new column with such a name fails
    // the test until it is either entered in `private.address_columns` or added here, at the place
    // where `columnsOf` returns it.
    expect(suspects.filter((column) => !moved.has(column))).toEqual([
      'feed_posts.author_name',
      'group_messages.sender_name',
      'identity.accounts.email',
      'identity.links.email', // a link signs in to the address that it was sent to
      'identity.tries.email', // counts for an address, whoever has it
      'intake_forms.payment_ref',
      'private.settings.admin_email',
      'shop_orders.tg_username',
      'signed_documents.user_agent',
    ])
  })

  test('replaces the old one in every column of every table', async () => {
    const columns = await columnsOf(db.sql)
    const moved = await movedColumns()
    const isMoved = ({ place, name }: Column) => moved.has(`${place}.${name}`)
    const old = 'old@example.test'
    await db.sql.begin(async (sql) => {
      // Adds one row for each column, with the old address in that column. A table with three such
      // columns gets three rows.
      for (const { place, name } of columns.filter(isMoved))
        await addAnyRow(sql, columns, place, { [name]: old })
    })

    // A single call has to reach all of them, including the columns that are about trainees.
    await renameCoach(old, renamed)

    for (const { place, name } of columns.filter(isMoved)) {
      // The first count looks only at the column in question. The second searches the whole row as
      // text, so it also finds the old address where it was left in another column or inside a
      // longer value.
      const [found] = await db.sql`
        select count(*) filter (where ${db.sql(name)} = ${renamed})::int as renamed,
               count(*) filter (where t::text like ${`%${old}%`})::int as old from ${db.sql.unsafe(place)} t`
      expect({ place, name, ...found }).toEqual({ place, name, renamed: 1, old: 0 })
    }
  })
})

describe('a trainee', () => {
  test('keeps photos, chat, files and sign-in, and replaces leftovers at the new address', async () => {
    const me = 'dana+gym@example.test' // in client-files she shares a folder with danagym@example.test
    await renameClient(coach, trainee, me)
    await db.sql`insert into identity.accounts (email, password_hash, lender) values (${me}, 'hash', ${coach})`
    // The owner's address is kept beside the path because the path can't always tell whose file it
    // is. Both messages below lie in the same folder, but only the first belongs to her: "1_a.jpg"
    // has to move, and "2_b.jpg" has to stay.
    const file = (bucket: string, path: string, owner_email: string) =>
      db.sql`insert into storage.files ${db.sql({ bucket, path, owner_email, size: 1 })}`
    await file('body-photos', `${me}/1_0.jpg`, coach)
    await file('client-files', 'messages/danagym@example.test/1_a.jpg', me)
    await file('client-files', 'messages/danagym@example.test/2_b.jpg', 'danagym@example.test')
    await db.sql`insert into body_photos (client_email, photo_paths) values (${me}, ${[`${me}/1_0.jpg`]})`
    const link = (folder: string) =>
      `https://x.test/storage/v1/public/client-files/messages/${folder}/1_a.jpg`
    await db.sql`insert into messages (coach_email, client_email, sender_email, file_url)
      values (${coach}, ${me}, ${me}, ${link('danagym%40example.test')}), (${coach}, ${me}, ${coach}, null)`
    // The new address already has two entries. The one of March 1 collides with hers and gives
    // way, so 70 remains and not 99. The one of March 2 collides with nothing and stays.
    await db.sql`insert into progress_entries (client_email, coach_email, date, weight)
      values (${me}, '', '2026-03-01', 70), (${renamed}, '', '2026-03-01', 99), (${renamed}, '', '2026-03-02', 99)`

    await renameClient(coach, me, renamed)

    expect(await db.sql`select bucket, path from storage.files order by path`).toEqual([
      { bucket: 'client-files', path: 'messages/danagym@example.test/2_b.jpg' },
      { bucket: 'client-files', path: `messages/${renamed}/1_a.jpg` },
      { bucket: 'body-photos', path: `${renamed}/1_0.jpg` },
    ])
    expect(await db.sql`select photo_paths from body_photos`).toEqual([
      { photo_paths: [`${renamed}/1_0.jpg`] },
    ])
    // Only her own address changes within a message. The coach remains the sender of the second
    // one, and its empty link stays null. In the first, the folder in the link follows the file,
    // with the @ still written as %40.
    expect(await db.sql`select client_email, sender_email, file_url from messages order by id`).toEqual([
      { client_email: renamed, sender_email: renamed, file_url: link('new%40example.test') },
      { client_email: renamed, sender_email: coach, file_url: null },
    ])
    // The casts make both values easy to compare: the date as plain text without a time zone, and
    // the weight as a number.
    expect(await db.sql`select date::text, weight::float8 from progress_entries order by date`).toEqual([
      { date: '2026-03-01', weight: 70 },
      { date: '2026-03-02', weight: 99 },
    ])
    expect(await db.sql`select email, password_hash from identity.accounts`).toEqual([
      { email: renamed, password_hash: 'hash' },
    ])
  })

  test('removed from a studio leaves an address that no coach can move to: the health declaration is still there', async () => {
    await db.sql`update clients set coach_email = null where email = ${trainee}`
    await db.sql`insert into signed_documents (client_email, id_number) values (${trainee}, '123456789')`
    // The row in `clients` is gone after this, but the signed document still has the address. A
    // coach who moved there would take over somebody else's declaration, so the address counts as
    // taken.
    await db.as(owner, (sql) => sql`delete from clients where email = ${trainee}`)
    await expect(renameCoach(otherCoach, trainee)).rejects.toThrow('הכתובת החדשה כבר קיימת במערכת')
  })

  test('removed by their coach keeps what they logged when the owner corrects the address', async () => {
    await db.sql`insert into identity.accounts (email) values (${trainee})`
    await db.sql`insert into workout_logs (client_email, log_date) values (${trainee}, '2026-03-01')`
    await db.as(coach, (sql) => sql`delete from clients where email = ${trainee}`)
    // No row in `clients` has the old address any more, and the server can still move what is left
    // under it. The log is then read as the new address, which shows that it belongs to the same
    // person again.
    await renameClient('server', trainee, renamed)
    expect(await db.as(renamed, (sql) => sql`select from workout_logs`)).toHaveLength(1)
  })

  test('can be moved when an account with the new address already exists', async () => {
    // An account without any other data doesn't make an address taken.
    await db.sql`insert into identity.accounts (email) values (${renamed})`
    await renameClient(owner, trainee, renamed)
    expect(await db.sql`select email from clients where email = ${renamed}`).toHaveLength(1)
  })

  test('can be moved by others, but not by themselves, to an address where they have already signed in', async () => {
    for (const email of [trainee, renamed]) await deviceOf(db, email)
    // The third argument says that the trainee asks for the change themselves. An address with a
    // signed-in device is then refused, while the same move succeeds below when their coach asks
    // for it.
    await expect(
      db.as('server', (sql) => sql`select rename_client_email(${trainee}, ${renamed}, true)`),
    ).rejects.toThrow(taken)
    await renameClient(coach, trainee, renamed)
    // The device made before the move isn't used again. After this call a new one is made for the
    // address, and its key opens the trainee's row.
    await db.sql`select identity.receive_owner(${renamed})`
    const key = await deviceOf(db, renamed)
    expect(await db.as(renamed, (sql) => sql`select from clients`, key)).toHaveLength(1)
  })

  test('can be moved to an address that only their own coach had in the list before, unless somebody signed in there', async () => {
    const mistyped = 'dana@example.test'
    const period = { coaching_start: '2026-01-01', coaching_end: '2099-12-31' }
    // Leaves an address that is in nobody's list now but was in the list of `me`. Both steps run
    // with that coach's own access, as they would in daily use.
    const addAndRemove = (email: string, me = coach) =>
      db.as(me, async (sql) => {
        await sql`insert into clients ${sql({ email, coach_email: me, ...period })}`
        await sql`delete from clients where email = ${email}`
      })
    await addAndRemove(renamed)
    await addAndRemove(mistyped, otherCoach)
    const help = `${taken}. אם זו הכתובת של אותו אדם, הוסף אותו שוב עם הכתובת הזו`
    // The mistyped address was in another coach's list, so even the owner can't move the trainee
    // there. The message has to contain the whole advice, whereas `taken` alone would also match
    // the shorter one.
    await expect(renameClient(owner, trainee, mistyped)).rejects.toThrow(help)
    await expect(
      db.as('server', (sql) => sql`select rename_client_email(${trainee}, ${renamed}, true)`),
    ).rejects.toThrow(taken)
    await renameClient(coach, trainee, renamed)
    // The move uses up the record that the coach once had this address in their list.
    expect(await db.sql`select from private.former_coaches where client_email = ${renamed}`).toEqual([])

    // The same again in the other direction, with the address that the move has just left free.
    // This time somebody signs in there, and that alone is enough for a refusal.
    await addAndRemove(trainee)
    await deviceOf(db, trainee)
    await expect(renameClient(coach, renamed, trainee)).rejects.toThrow(help)
  })

  test('can be moved to an address whose owner was only asked to be a deputy, and is still asked there', async () => {
    // The invited person has signed in at this address before the invitation is sent. They haven't
    // agreed to it, so the address can still be taken over, and the open question has to remain
    // there.
    await deviceOf(db, renamed)
    await db.as(
      otherCoach,
      (sql) => sql`insert into coach_deputies ${sql({ senior_email: otherCoach, deputy_email: renamed })}`,
    )
    await renameClient(coach, trainee, renamed)
    expect(await db.as(renamed, (sql) => sql`select email from seniors_who_ask()`)).toEqual([
      { email: otherCoach },
    ])
  })

  // These two stand below some tests that use them. That works because Vitest runs the tests only
  // after the whole `describe` block has been read.
  const taken = 'הכתובת החדשה כבר קיימת במערכת'
  const forbidden = 'אין הרשאה לשנות את המייל של מתאמן זה'
  test('can be moved by their coach and the owner, to an address that belongs to nobody', async () => {
    // Nobody has signed in at the invited address here, unlike in the test above, and the move to
    // it is refused.
    await db.sql`insert into coach_deputies (senior_email, deputy_email) values (${otherCoach}, 'invited@example.test')`
    // All of these are refused and change nothing, so they can share one database. The address
    // with a capital letter is refused as invalid, not turned into small letters.
    for (const [me, from, to, message] of [
      [coach, 'nobody@example.test', renamed, 'המתאמן לא נמצא'],
      [otherCoach, trainee, renamed, forbidden],
      [deputy, trainee, renamed, forbidden],
      [trainee, trainee, renamed, forbidden],
      [trainee, 'nobody@example.test', renamed, forbidden], // or the answer would tell who trains here
      [coach, trainee, otherTrainee, taken],
      [owner, trainee, otherCoach, taken],
      [coach, trainee, owner, taken],
      [coach, trainee, 'invited@example.test', taken],
      [coach, trainee, 'New@example.test', 'כתובת מייל לא תקינה'],
      [coach, trainee, '', 'כתובת מייל לא תקינה'],
    ] as const) {
      // The second argument of `expect` names the case in a failure, as the loop would otherwise
      // hide which one it was.
      await expect(renameClient(me, from, to), `${me}: ${from} to ${to}`).rejects.toThrow(message)
    }
  })

  test('who is also a coach can be moved by the owner, but never by their coach', async () => {
    await db.sql`insert into clients (email, coach_email, coaching_start, coaching_end)
      values (${studioCoach}, ${coach}, '2026-01-01', '2099-01-01')`
    // Being their coach isn't enough here, since the change would also move the person's own role
    // as a coach. The owner's move below takes that role along.
    await expect(renameClient(coach, studioCoach, renamed)).rejects.toThrow(forbidden)
    await renameClient(owner, studioCoach, renamed)
    expect(await db.sql`select role from coaches where email = ${renamed}`).toEqual([{ role: 'regular' }])
  })

  test('can be moved by the server, but not by a caller without an address', async () => {
    await renameClient('server', trainee, renamed)
    await renameClient(coach, renamed, null) // nothing to do
    await expect(renameClient('guest', renamed, trainee)).rejects.toThrow('permission denied')
    await expect(
      db.sql.begin(async (sql) => {
        // Takes on the role of signed-in people without saying who is asking. The role may call
        // the function, so the refusal comes from the function itself and not from a missing
        // permission, as it does for a guest. `local` ends the role with the transaction.
        await sql`set local role signed_in`
        await sql`select rename_client_email(${renamed}, ${trainee})`
      }),
    ).rejects.toThrow('לא מזוהה')
  })
})

test('addresses that change at the same moment change one after the other', async () => {
  await db.sql`update clients set coach_email = ${coach}`
  // Waits for all moves, even if one fails, and turns each into "moved" or its error message, so
  // that a pair can be compared as a list.
  const outcomes = async (...moves: Promise<unknown>[]) =>
    (await Promise.allSettled(moves)).map((move) =>
      move.status === 'rejected' ? move.reason.message : 'moved',
    )
  const toOne = await outcomes(
    renameClient(owner, trainee, renamed),
    renameClient(owner, otherTrainee, renamed),
  )
  // Either move may win, so the outcomes are sorted before they are compared. Both trainees must
  // still be there afterwards: the loser keeps the old address and isn't merged into the winner.
  expect(toOne.sort()).toEqual(['moved', 'הכתובת החדשה כבר קיימת במערכת'])
  expect(await db.sql`select from clients`).toHaveLength(2)

  // The move that comes second no longer finds a coach at the old address and fails, instead of
  // moving the trainees a second time.
  const toTwo = await outcomes(renameCoach(coach, 'one@example.test'), renameCoach(coach, 'two@example.test'))
  expect(toTwo.sort()).toEqual(['moved', 'המאמן לא נמצא'])
  // Which of the two addresses won isn't known beforehand, so it is read from the trainees. If
  // they were split between two addresses, only one of them would be seen here.
  const [{ coach_email: now } = {}] = await db.sql`select distinct coach_email from clients`
  // Unlike above, both moves have the same goal. The second finds its work already done and
  // reports success.
  expect(await outcomes(renameCoach(now, coach), renameCoach(now, coach))).toEqual(['moved', 'moved']) // pressed twice
  // Just one row is expected: the move back. The first move away from `coach` must not remain
  // beside it, and the repeated one must not add another. The trainees' moves from above are
  // filtered out.
  expect(
    await db.sql`select was, becomes from private.moves where was <> ${trainee} and was <> ${otherTrainee}`,
  ).toEqual([{ was: now, becomes: coach }])
})

test('addresses change while coaches add trainees', async () => {
  let isDone = false
  const adding = [1, 2, 3, 4].map(async (tab) => {
    // Every tab adds rows without a pause until the renaming is over. The tab and the counter make
    // each address unique, so an insert can't fail because of a duplicate.
    for (let n = 0; !isDone; n++)
      await db.as(
        otherCoach,
        (sql) => sql`insert into clients (email, coach_email, coaching_start, coaching_end)
          values (${`new-${tab}-${n}@example.test`}, ${otherCoach}, '2026-01-01', '2099-01-01')`,
      )
  })
  try {
    // Each round moves the coach away and back, so the next one starts from the same address.
    for (let round = 0; round < 5; round++) {
      await renameCoach(coach, renamed) // throws if it has waited for too long
      await renameCoach(renamed, coach)
    }
  } finally {
    // Has to happen even if a rename throws, or the four loops would never end. Waiting for them
    // reports their errors, and keeps the database open until the last insert is done.
    isDone = true
    await Promise.all(adding)
  }
})

describe('a coach', () => {
  test('moves with their trainees, wallet, deputies, studio, brand and account', async () => {
    const logo = (email: string) =>
      `https://x.test/storage/v1/public/coach-assets/${encodeURIComponent(email)}/logo.png?t=1`
    await db.sql`insert into identity.accounts (email) values (${coach})`
    // The new address already has a wallet with 3 credits, and below also a logo of size 2. The
    // coach's own have to replace them: the balance is 700 afterwards, neither 3 nor 703, and the
    // one remaining logo has size 1.
    await db.sql`insert into coach_tokens (coach_email, balance) values (${coach}, 700), (${renamed}, 3)`
    await db.sql`update coaches set logo_url = ${logo(coach)} where email = ${coach}`
    await db.sql`insert into storage.files (bucket, path, size)
      values ('coach-assets', ${`${coach}/logo.png`}, 1), ('coach-assets', ${`${renamed}/logo.png`}, 2)`

    await renameCoach(coach, renamed)

    // Read as the coach at the new address, so this also shows that their access has moved. The
    // subquery for the balance would fail if there were two wallets.
    const [seen] = await db.as(
      renamed,
      (
        sql,
      ) => sql`select array(select my_trainees()) as trainees, (select balance from coach_tokens) as balance,
        (select logo_url from coaches where email = ${renamed}) as logo`,
    )
    expect(seen).toEqual({ trainees: [trainee], balance: 700, logo: logo(renamed) })
    expect(await db.sql`select path, size::int from storage.files`).toEqual([
      { path: `${renamed}/logo.png`, size: 1 },
    ])
    expect(await db.sql`select email from identity.accounts`).toEqual([{ email: renamed }])
    // The deputy and the studio's coach must still reach the trainee, and find the new address in
    // the row.
    for (const [me, place] of [
      [deputy, 'clients'],
      [studioCoach, `people_in_classes('{${trainee}}')`],
    ] as const)
      expect(await db.as(me, (sql) => sql.unsafe(`select coach_email from ${place}`))).toEqual([
        { coach_email: renamed },
      ])
  })

  test('is moved completely or not at all, and only by the server', async () => {
    await expect(renameCoach(coach, otherCoach)).rejects.toThrow('הכתובת החדשה כבר קיימת במערכת')
    await expect(renameCoach(trainee, 'free@example.test')).rejects.toThrow('המאמן לא נמצא')
    await expect(
      db.as(coach, (sql) => sql`select rename_coach_email(${coach}, 'free@example.test')`),
    ).rejects.toThrow('permission denied')
    // Makes the owner a coach as well. Otherwise the call could be refused because there is no
    // such coach, and the rule about the owner's address would go untested.
    await db.sql`insert into coaches (email, role) values (${owner}, 'senior')`
    await expect(renameCoach(owner, 'free@example.test')).rejects.toThrow(
      'כתובת מנהל המערכת נקבעת בהגדרות השרת',
    )
    // A coach who is named in the settings can't be moved either, as the setting would go on
    // naming the old address.
    await db.sql`update private.settings set brand_coach = ${otherCoach}`
    await expect(renameCoach(otherCoach, 'free@example.test')).rejects.toThrow('הפניות מהאתר')
  })
})

describe('a deleted account', () => {
  // Returns how many rows were deleted, by table, such as `{ clients: 1 }`.
  const remove = (email: string | null, me = 'server') =>
    db.as(me, async (sql) => (await sql`select delete_client_data(${email}) as counts`)[0]!.counts)

  test('is not reported as deleted if its address has changed in the meantime', async () => {
    await renameClient(owner, trainee, renamed)
    // Zero deleted rows would look like success here, although everything still exists under the
    // new address. The call therefore has to fail.
    await expect(remove(trainee)).rejects.toThrow('לא נמחק')
    expect(await remove(renamed)).toMatchObject({ clients: 1 })
  })

  test('leaves no row under its address in any table, and nobody else loses one', async () => {
    // Both trainees get the same rows, so that a delete without the right condition would show in
    // what the other one loses.
    for (const email of [trainee, otherTrainee]) {
      await db.sql`insert into training_plans (client_email) values (${email})`
      await db.sql`insert into workout_logs (client_email, log_date) values (${email}, '2026-01-01'), (${email}, '2026-01-02')`
      await db.sql`insert into client_debt_transactions (client_email, coach_email, type, amount) values (${email}, ${coach}, 'charge', 5)`
      await db.sql`insert into receipts (client_email, coach_email, receipt_number, amount, receipt_date)
        values (${email}, ${coach}, ${email}, 5, '2026-01-01')`
      await db.sql`insert into push_tokens (user_email) values (${email})`
      await db.sql`insert into group_messages (coach_email, sender_email) values (${coach}, ${email})`
      await db.sql`insert into feed_posts (coach_email, author_email) values (${coach}, ${email})`
    }
    const counts = {
      training_plans: 1,
      workout_logs: 2,
      client_debt_transactions: 1,
      receipts: 1,
      push_tokens: 1,
      group_messages: 1,
      feed_posts: 1,
      clients: 1,
    }
    // Stored answers hold addresses inside JSON, under the coach who asked and not under the
    // trainee. Deleting the trainee has to remove the answer that mentions them and leave the
    // other one.
    const kept = [trainee, otherTrainee].map((email) => ({
      caller_email: coach,
      entry: crypto.randomUUID(),
      answer: db.sql.json([{ email }]),
    }))
    await db.sql`insert into private.presses ${db.sql(kept)}`
    expect(await remove(trainee)).toEqual({ ...counts, client_deputies: 1 })
    expect(await db.sql`select answer from private.presses`).toEqual([{ answer: [{ email: otherTrainee }] }])
    // Deleting twice is allowed: the second call finds nothing and says so. It must not tell the
    // coach again, which is why one notification is expected below, without the address.
    expect(await remove(trainee)).toEqual({ clients: 0 })
    const told = await db.sql`select client_email, data ->> 'kind' as kind from coach_notifications`
    expect(told).toEqual([{ client_email: '', kind: 'account_deleted' }])
    // The same counts as for the first trainee show that the other one had lost nothing until now.
    // Only the deputy's entry is missing, which this trainee never had.
    expect(await remove(otherTrainee)).toEqual(counts)
  })

  test('takes along the questionnaire with its files, the referrals, and the requests for credits', async () => {
    const link = (name: string) => `https://site.test/storage/v1/public/client-files/intake/${name}`
    for (const email of [trainee, otherTrainee]) {
      // The questionnaire points to its two files only through links, so the files have to be
      // found from these before the rows are gone. The other trainee's files must stay.
      const [pdf, proof] = [`${email}.pdf`, `${email}.jpg`]
      const files = [pdf, proof].map((name) => ({ bucket: 'client-files', path: `intake/${name}`, size: 1 }))
      await db.sql`insert into storage.files ${db.sql(files)}`
      const form = { full_name: 'x', email, pdf_url: link(pdf), payment_proof_url: link(proof) }
      await db.sql`insert into intake_forms ${db.sql(form)}`
      await db.sql`insert into token_requests (coach_email, coach_name, tokens) values (${email}, 'x', 250)`
    }
    const brought = (referrer_email: string, referee_email: string) => ({
      coach_email: coach,
      referrer_email,
      referee_email,
    })
    // The trainee appears once as the one who referred and once as the one who was referred, so
    // two referrals are counted.
    await db.sql`insert into referrals ${db.sql([brought(trainee, 'a@example.test'), brought('b@example.test', trainee)])}`
    expect(await remove(trainee)).toMatchObject({ intake_forms: 1, referrals: 2, token_requests: 1 })
    expect(await db.sql`select path from storage.files order by path`).toEqual([
      { path: `intake/${otherTrainee}.jpg` },
      { path: `intake/${otherTrainee}.pdf` },
    ])
    expect(await db.sql`select email from intake_forms`).toEqual([{ email: otherTrainee }])
  })

  test('leaves an open referral while the other trainee can be rewarded, but without the name', async () => {
    await db.sql`truncate referrals`
    const brought = { coach_email: coach, referee_name: 'דנה מזרחי' }
    // The first two are open and the other trainee is still here, so they stay, with the deleted
    // person made unrecognizable on whichever side they stood. The third is already rewarded and
    // goes.
    await db.sql`insert into referrals ${db.sql([
      { ...brought, referrer_email: trainee, referee_email: otherTrainee, status: 'pending' },
      { ...brought, referrer_email: otherTrainee, referee_email: trainee, status: 'pending' },
      { ...brought, referrer_email: trainee, referee_email: 'c@example.test', status: 'rewarded' },
    ])}`
    await remove(trainee)
    const left = await db.sql`select referrer_email, referee_email, referee_name from referrals order by id`
    expect(left).toEqual([
      { referrer_email: 'חשבון שנמחק', referee_email: otherTrainee, referee_name: 'דנה מזרחי' },
      {
        referrer_email: otherTrainee,
        referee_email: expect.stringMatching(/^deleted-/),
        referee_name: 'חשבון שנמחק',
      },
    ])
    // With the second trainee gone, nobody is left to reward, and the open referrals go too.
    await remove(otherTrainee)
    expect(await db.sql`select from referrals`).toHaveLength(0)
  })

  test('leaves a sponsor’s commission, but not the name of the person behind it', async () => {
    const brought = { presenter_email: coach, referred_email: trainee }
    await db.sql`insert into presenter_referrals ${db.sql({ ...brought, referred_name: 'דנה מזרחי' })}`
    await db.sql`insert into presenter_payments ${db.sql({ ...brought, amount: 500 })}`
    await remove(trainee)
    // The join finds a row only if both tables got the same replacement address. With two
    // different ones the commission would have lost its referral, and the result would be empty.
    expect(
      await db.sql`select referred_name, referred_email <> ${trainee} as nameless, amount::int
        from presenter_referrals join presenter_payments using (presenter_email, referred_email)`,
    ).toEqual([{ referred_name: 'חשבון שנמחק', nameless: true, amount: 500 }])
  })

  test('gets no place from a waiting list while it is deleted', async () => {
    await db.sql`update clients set sessions_remaining = 1`
    // Overriding the generated ids makes the classes 1 and 2, which the bookings below refer to.
    // Both begin tomorrow, so a freed session could still be used for them.
    await db.sql`insert into studio_slots (id, owner_email, slot_start, max_trainees)
      overriding system value select id, ${coach}, now() + interval '1 day', 5 from generate_series(1, 2) id`
    // Class 1 uses the trainee's only session. Deleting that booking frees the session for class 2, for which they wait.
    const row = { owner_email: coach, client_email: trainee }
    await db.sql`insert into studio_bookings ${db.sql([
      { ...row, slot_id: 1, status: 'booked' },
      { ...row, slot_id: 2, status: 'cancelled' },
    ])}`
    await db.sql`insert into studio_waitlist ${db.sql({ ...row, slot_id: 2 })}`
    await remove(trainee)
    // Neither the old booking nor a new one from the waiting list may remain.
    expect(await db.sql`select from studio_bookings`).toHaveLength(0)
  })

  test('can be deleted only by the server, and only with an address', async () => {
    // A blank address is treated like a missing one. The owner is refused for another reason: the
    // function is closed to everybody who signs in, whatever their role.
    await expect(remove(' ')).rejects.toThrow('p_email is required')
    await expect(remove(null)).rejects.toThrow('p_email is required')
    await expect(remove(trainee, owner)).rejects.toThrow('permission denied')
  })
})
