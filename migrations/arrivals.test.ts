/** Tests what a new row finds at its address: another folder, an earlier coach's records, a panel. */
import type { TransactionSql } from 'postgres'
import { beforeEach, describe, expect, test } from 'vitest'
import { type TestDatabase, testDatabase } from '../tests/database.ts'
import {
  addPeople,
  coach,
  deputy,
  deviceOf,
  otherCoach,
  otherTrainee,
  owner,
  trainee,
} from '../tests/people.ts'

/**
 * Each test gets a database of its own, since these tests delete, rename and move the same few
 * people. Vitest runs the function that beforeEach returns after the test, which closes that
 * database.
 */
let db: TestDatabase
beforeEach(async () => {
  db = await testDatabase()
  await addPeople(db)
  return () => db.close()
})

/**
 * The end is far in the future, so that the coaching period is still running on whatever day the
 * tests run.
 */
const period = { coaching_start: '2026-01-01', coaching_end: '2099-12-31' }
/**
 * Inserts as the coach, not as the database's administrator, so the rules for coaches apply. It
 * returns the address as it was stored, which can differ from the one typed.
 */
const add = (me: string, email: string) =>
  db.as(me, (sql) => sql`insert into clients ${sql({ email, coach_email: me, ...period })} returning email`)
const removeTrainee = () => db.as(coach, (sql) => sql`delete from clients where email = ${trainee}`)

/** Answers the coach who asks, on a device with a key of one's own. */
const answer = async (me: string, agrees: boolean) => {
  const key = await deviceOf(db, me)
  const said = (sql: TransactionSql) =>
    sql`select answer_coach(coach_email, ${agrees}) as said from clients where email = ${me}`
  return (await db.as(me, said, key))[0]!.said as string
}

describe('addresses', () => {
  test('similar ones don’t tell people who may add nobody who is registered here', async () => {
    // The first resembles a trainee, the second a coach and the third nobody. All three must fail
    // with the same code, 42501 (insufficient privilege), because any difference would show which
    // address is known.
    for (const email of ['trai+nee@example.test', 'co+ach@example.test', 'nobo+dy@example.test']) {
      const signUp = db.as(otherTrainee, (sql) => sql`insert into coaches ${sql({ email, role: 'pending' })}`)
      await expect(signUp).rejects.toMatchObject({ code: '42501' })
      await expect(add(otherTrainee, email)).rejects.toMatchObject({ code: '42501' })
    }
  })

  test('are stored as sign-in reads them, whoever writes them', async () => {
    // The typed text has a space and a direction mark in front, capitals inside and a non-breaking
    // space at the end. What is stored is the bare address in small letters, or sign-in would not
    // match it.
    expect(await add(coach, ' \u200fDana@Example.TEST\u00a0')).toEqual([{ email: 'dana@example.test' }])
    const me = 'new-coach@example.test'
    await db.as(
      me,
      (sql) => sql`insert into coaches (email, role) values (${`\u202a${me}\ufeff `}, 'pending')`,
    )
    expect(await db.sql`select from coaches where email = ${me}`).toHaveLength(1)
    for (const email of ['da na@example.test', 'dana', '', 'a@b@example.test']) {
      await expect(add(coach, email), email).rejects.toThrow('כתובת מייל לא תקינה')
    }
  })

  test('are refused if they would share a folder: for a trainee, for a coach, and as a new address', async () => {
    const tooLike = 'הכתובת דומה מדי לכתובת אחרת במערכת'
    // Two different addresses can lead to one folder: 'co+ach' falls together with 'coach', and
    // 'train/ee' with 'trainee'. Two people there would share files, so each way of writing an
    // address has to refuse it.
    const twin = 'co+ach@example.test'
    await expect(add(otherCoach, twin)).rejects.toThrow(tooLike)
    await expect(db.sql`insert into coaches (email) values (${'train/ee@example.test'})`).rejects.toThrow(
      tooLike,
    )
    await expect(
      db.as('server', (sql) => sql`select rename_client_email(${trainee}, ${twin})`),
    ).rejects.toThrow(tooLike)
    await db.as(coach, (sql) => sql`select rename_client_email(${trainee}, 'train+ee@example.test')`) // their own folder
    // A visitor isn't told about it, and gets no folder.
    await db.as('guest', (sql) => sql`select request_freelancer('x', ${twin}, null, null, 'v1')`)
    expect(await db.sql`select from clients where email = ${twin}`).toHaveLength(0)
  })

  test('wait only for a simultaneous one with the same folder', async () => {
    // Either insert may win the race, so the outcomes are sorted before comparing. What matters is
    // that exactly one succeeds: if neither saw the other's uncommitted row, both would get the
    // same folder.
    const both = await Promise.allSettled([
      add(coach, 'yo+ni@example.test'),
      add(otherCoach, 'yoni@example.test'),
    ])
    expect(both.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])

    const me = 'new-coach@example.test'
    // The second insert runs while the first transaction is still open. If addresses with
    // different folders waited for each other, this would hang: the outer transaction can't end
    // before the inner insert returns.
    await db.as(me, async (sql) => {
      await sql`insert into coaches (email, role) values (${me}, 'pending')`
      expect(await add(coach, 'dana@example.test')).toHaveLength(1)
    })
  })

  test('are free for a coach if only a visitor’s request uses them or their folder', async () => {
    const ask = (email: string) =>
      db.as('guest', (sql) => sql`select request_freelancer('x', ${email}, null, null, 'v1')`)
    // A request that nobody approved must not block a coach, or any visitor could reserve
    // addresses. It gives way both to the same address and to one that merely shares its folder,
    // as 'yo+ni' does with 'yoni'.
    await ask('dana@example.test')
    expect(await add(coach, 'dana@example.test')).toHaveLength(1)
    await ask('yo+ni@example.test')
    expect(await add(coach, 'yoni@example.test')).toHaveLength(1)

    await ask('approved@example.test')
    await db.as(owner, (sql) => sql`select approve_freelancer('approved@example.test')`)
    // Approval ends that: the row now belongs to a real trainee, so the insert meets a unique
    // violation (23505), just like an address that another coach has already added.
    await expect(add(coach, 'approved@example.test')).rejects.toMatchObject({ code: '23505' })
    await expect(add(otherCoach, 'dana@example.test')).rejects.toMatchObject({ code: '23505' })
  })

  test('that share a folder can both send a request; the one that is approved gets the folder', async () => {
    for (const email of ['no+ga@example.test', 'noga@example.test'])
      await db.as('guest', (sql) => sql`select request_freelancer('x', ${email}, null, null, 'v1')`)
    // Unapproved requests are rows under the owner as coach. Approving one also removes its rival
    // for the folder, so the list shrinks from two rows to one.
    const requests = () =>
      db.sql`select email, freelancer_status as status from clients where coach_email = ${owner}`
    expect(await requests()).toHaveLength(2)
    await db.as(owner, (sql) => sql`select approve_freelancer('noga@example.test')`)
    expect(await requests()).toEqual([{ email: 'noga@example.test', status: 'active' }])
  })
})

describe('a trainee whom their coach removed', () => {
  // Runs after the outer setup. It puts a row for the trainee into each table that the tests look
  // at, and then the coach removes the trainee. Those rows outlive the removal; the tests ask who
  // can read them afterwards.
  beforeEach(async () => {
    const row = { client_email: trainee, coach_email: coach }
    await db.sql`insert into signed_documents ${db.sql({ ...row, id_number: '123456789' })}`
    await db.sql`insert into body_photos ${db.sql({ ...row, photo_paths: [`${trainee}/1_0.jpg`] })}`
    await db.sql`insert into storage.files (bucket, path, size) values ('body-photos', ${`${trainee}/1_0.jpg`}, 1)`
    await db.sql`insert into workout_logs (client_email, log_date) values (${trainee}, '2026-03-01')`
    await db.sql`insert into progress_entries ${db.sql({ ...row, date: '2026-03-01', weight: 70 })}`
    await db.sql`insert into messages ${db.sql({ ...row, sender_email: coach, content: 'שלום' })}`
    await db.sql`insert into client_notes ${db.sql({ ...row, body: 'ברך' })}`
    await db.sql`insert into client_packages ${db.sql(row)}`
    await db.sql`insert into client_payments ${db.sql({ ...row, seq: 1, total: 1, period: 1, period_start: '2026-01-01', period_end: '2026-02-01', list_price: 1, amount: 1, paid: true })}`
    await db.sql`insert into client_ai_reports ${db.sql({ ...row, content: 'דוח' })}`
    await db.sql`insert into cycles ${db.sql({ ...row, status: 'enhanced' })}`
    await db.sql`insert into peak_week_plans ${db.sql(row)}`
    await db.sql`insert into coach_meetings ${db.sql({ ...row, starts_at: '2026-03-01' })}`
    await removeTrainee()
  })

  // The groups follow who may read the rows after a change of coach. A new coach whom the trainee
  // accepts gets the logs. The guarded ones stay closed to that coach, and the last group holds
  // the records of the coach who made them.
  const logs = ['workout_logs', 'progress_entries']
  const guarded = ['signed_documents', 'body_photos', 'storage.files']
  const coachs = [
    'messages',
    'client_notes',
    'client_packages',
    'client_payments',
    'client_ai_reports',
    'coach_meetings',
  ]
  // Lists the tables in which this person can read at least one row, in a fixed order, so that
  // results can be compared as lists. A table closed to them must look empty: an error would abort
  // the whole transaction.
  const seenBy = (me: string) =>
    db.as(me, async (sql) => {
      const seen: string[] = []
      for (const table of [...logs, ...guarded, ...coachs, 'peak_week_plans', 'cycles', 'cycle_history']) {
        if ((await sql`select from ${sql(table)}`).length) seen.push(table)
      }
      return seen
    })

  test('opens again completely to the same coach', async () => {
    await add(coach, trainee)
    expect(await seenBy(coach)).toEqual([...logs, ...guarded, ...coachs, 'peak_week_plans', 'cycles'])
  })

  test('stays closed while another coach asks, also what the trainee enters on a page that was open before', async () => {
    await add(otherCoach, trainee)
    const entry = { client_email: trainee, date: '2026-03-02', weight: 71 }
    // This entry is accepted but stays hidden, while the profile change below is refused. The
    // weights 70 and 71 are both on record, yet the coach who asks reads null, no injuries and no
    // former coaches.
    await db.as(trainee, (sql) => sql`insert into progress_entries ${sql(entry)}`)
    const profile = db.as(
      trainee,
      (sql) => sql`update clients set injuries = '["back"]' where email = ${trainee}`,
    )
    await expect(profile).rejects.toThrow('מאמן חדש מחכה לתשובה שלך')
    const seen = await db.as(
      otherCoach,
      (sql) => sql`select current_weight, injuries, (select count(*)::int from former_coaches()) as coaches
        from clients where email = ${trainee}`,
    )
    expect(seen).toEqual([{ current_weight: null, injuries: [], coaches: 0 }])
  })

  test('opens again completely to the same coach even after a time without a coach', async () => {
    await add(coach, trainee)
    // Two separate steps, first no coach and then no row at all. Who coached the trainee before
    // has to survive both, or the same coach would come back as a stranger.
    await db.as(owner, (sql) => sql`update clients set coach_email = null where email = ${trainee}`)
    await db.as(owner, (sql) => sql`delete from clients where email = ${trainee}`)
    await add(coach, trainee)
    expect(await seenBy(coach)).toEqual(expect.arrayContaining(guarded))
  })

  test('brings another coach nothing until they agree, and then what they logged and their peak week', async () => {
    await add(otherCoach, trainee)
    expect(await seenBy(otherCoach)).toEqual([])
    expect(await answer(trainee, true)).toBe('agreed')
    // The deputy is named only after the trainee agreed, and must see exactly what the senior
    // coach sees, no more.
    await db.sql`insert into coach_deputies ${db.sql({ senior_email: otherCoach, deputy_email: deputy })}`
    await db.as(
      otherCoach,
      (sql) =>
        sql`insert into client_deputies ${sql({ client_email: trainee, deputy_email: deputy, senior_email: otherCoach })}`,
    )
    expect(await seenBy(otherCoach)).toEqual([...logs, 'peak_week_plans'])
    expect(await seenBy(deputy)).toEqual([...logs, 'peak_week_plans'])
    // The former coach loses the workout logs, the peak week and the guarded tables, but keeps
    // reading what was recorded in their time. The cycles themselves close too, and cycle_history
    // shows instead.
    expect(await seenBy(coach)).toEqual([
      'progress_entries',
      ...coachs.filter((table) => table !== 'client_ai_reports'), // only the trainee's present coach reads these
      'cycle_history',
    ])
    // Nothing is deleted: the trainee goes on seeing their own.
    for (const who of [trainee, owner]) expect(await seenBy(who)).toEqual(expect.arrayContaining(guarded))

    // What the second coach was given doesn't open to the first one either.
    await db.sql`insert into signed_documents (client_email, coach_email) values (${trainee}, ${otherCoach})`
    await db.as(otherCoach, (sql) => sql`delete from clients where email = ${trainee}`)
    // Another coach was accepted in between, so the first one now has to ask like anybody else. A
    // yes reopens the logs, but not the guarded tables, not even the documents from the first
    // coach's own time.
    await add(coach, trainee)
    expect(await seenBy(coach)).not.toContain('workout_logs')
    expect(await answer(trainee, true)).toBe('agreed')
    expect(await seenBy(coach)).toContain('workout_logs')
    for (const table of guarded) expect(await seenBy(coach)).not.toContain(table)
  })

  test('is only asked by another coach, however that coach types the address', async () => {
    // Both spellings must lead to the existing trainee. Taken for a new person, the trainee would
    // not be asked at all. The no at the end of each round frees the address for the next one.
    for (const typed of ['Trainee@Example.test', ` ${trainee}\u200f`]) {
      expect(await add(otherCoach, typed)).toEqual([{ email: trainee }])
      expect(await seenBy(otherCoach), typed).toEqual([])
      expect(await answer(trainee, false)).toBe('declined')
    }
  })

  test('opens completely to the first coach again after another one has only asked', async () => {
    // A question can end without a yes in two ways: in the first round the coach withdraws it, in
    // the second the trainee declines. Neither may count as a coach in between, so the first coach
    // needs no new consent.
    for (const isAnswered of [false, true]) {
      await add(otherCoach, trainee)
      if (isAnswered) expect(await answer(trainee, false)).toBe('declined')
      else await db.as(otherCoach, (sql) => sql`delete from clients where email = ${trainee}`)
    }
    await add(coach, trainee)
    expect(await seenBy(coach)).toEqual([...logs, ...guarded, ...coachs, 'peak_week_plans', 'cycles'])
  })

  test('keeps their own documents and photos if they become a coach and enter themselves', async () => {
    await db.sql`insert into coaches (email, role) values (${trainee}, 'senior')`
    await add(trainee, trainee)
    await db.as(trainee, (sql) => sql`select update_own_last_seen()`)
    expect(await seenBy(trainee)).toEqual(expect.arrayContaining(guarded))
  })

  // The setup has already deleted this trainee's row from clients, so a clash in that table alone
  // would not stop the rename. The address must still count as taken, because the new holder would
  // inherit the records left under it.
  test('can’t be taken over by giving their address to another trainee', async () => {
    await expect(
      db.as(otherCoach, (sql) => sql`select rename_client_email(${otherTrainee}, ${trainee})`),
    ).rejects.toThrow('הכתובת החדשה כבר קיימת במערכת')
  })
})

test('a new trainee isn’t a deputy just because somebody named them one before they came', async () => {
  const email = 'new@example.test'
  await db.as(otherCoach, async (sql) => {
    // Naming the address as a deputy creates a coach account before its owner has ever come. When
    // a coach then adds them as a trainee, that account goes, and the nomination becomes a
    // question they can answer.
    await sql`insert into coach_deputies ${sql({ senior_email: otherCoach, deputy_email: email })}`
    expect(await sql`select activate_deputy_coach(${email}) as answer`).toEqual([{ answer: 'created' }])
  })
  await add(coach, email)
  expect(await db.sql`select from coaches where email = ${email}`).toHaveLength(0)
  expect(await db.as(email, (sql) => sql`select email from seniors_who_ask()`)).toEqual([
    { email: otherCoach },
  ])
})

test('people who get a coach panel are asked about a coach whose app they never opened, and a no keeps what they paid for', async () => {
  // The two differ in one thing: 'visited' opened the app under this coach before getting a panel.
  // That counts as knowing the coach, so only their log is visible at first.
  const [email, visited] = ['later@example.test', 'visited@example.test']
  for (const who of [email, visited]) await add(coach, who)
  await db.as(visited, (sql) => sql`select update_own_last_seen()`)
  for (const who of [email, visited]) {
    await db.as(who, (sql) => sql`insert into coaches (email, role) values (${who}, 'pending')`)
    await db.as(owner, (sql) => sql`select set_coach_role(${who}, 'senior', 'pending')`)
    await db.as(
      who,
      (sql) => sql`insert into workout_logs (client_email, log_date) values (${who}, '2026-12-01')`,
    )
  }
  const seen = () => db.as(coach, (sql) => sql`select client_email from workout_logs`)
  expect(await seen()).toEqual([{ client_email: visited }])
  // The answer is 'kept' and not 'declined': the row stays, only closed to the coach. That is why
  // the same person can still agree right after.
  expect(await answer(email, false)).toBe('kept')
  expect(await answer(email, true)).toBe('agreed')
  expect(await seen()).toHaveLength(2)
})

test('a coach can enter themselves as a trainee even if another coach has asked them, unless they agreed', async () => {
  // A mere question gives way when the person enters themselves, and afterwards the other coach
  // can't ask again. Below, the order is reversed: once they agreed, the row is taken and their
  // own entry fails.
  await add(coach, otherCoach)
  expect(await add(otherCoach, otherCoach)).toHaveLength(1)
  await expect(add(coach, otherCoach)).rejects.toMatchObject({ code: '23505' })

  await add(otherCoach, coach)
  expect(await answer(coach, true)).toBe('agreed')
  await expect(add(coach, coach)).rejects.toMatchObject({ code: '23505' })
})

test('only a key of their own lets people with a panel agree, and nobody answers a coach whom they didn’t see', async () => {
  await deviceOf(db, deputy) // or the panel would count as opened by mistake
  await add(otherCoach, deputy)
  // Names the coach explicitly, unlike the answer helper above, to try one who isn't asking. The
  // calls build on each other: 'unproved' and 'none' must leave the question open, or the later
  // 'agreed' could not happen, and after that nothing is left to answer.
  const agree = (who: string, lender: string | null) =>
    deviceOf(db, deputy, lender).then((key) =>
      db.as(deputy, async (sql) => (await sql`select answer_coach(${who}, true) as said`)[0]!.said, key),
    )
  expect(await agree(otherCoach, 'platform')).toBe('unproved')
  expect(await agree(coach, null)).toBe('none')
  expect(await agree(otherCoach, null)).toBe('agreed')
  expect(await agree(otherCoach, null)).toBe('none')
})

test('nobody waits for a question without a coach: after the owner took the coach away, or on signing up as a coach', async () => {
  const asOwner = (question: string) => db.as(owner, (sql) => sql.unsafe(question))
  await removeTrainee()
  await add(otherCoach, trainee)
  // The question was still open when the coach was taken away. With nobody left to answer, it must
  // not keep the trainee out, so is_open has to be true.
  await asOwner(`update clients set coach_email = null where email = '${trainee}'`)
  const alone = 'alone@example.test'
  await asOwner(
    `insert into clients (email, coaching_start, coaching_end) values ('${alone}', '2026-01-01', '2099-12-31')`,
  )
  await db.as(alone, (sql) => sql`insert into coaches (email, role) values (${alone}, 'pending')`)
  for (const who of [trainee, alone])
    expect(await db.as(who, (sql) => sql`select update_own_last_seen() as is_open`)).toEqual([
      { is_open: true },
    ])
})

test('a question ends with the coach who asked it, so that another coach can ask', async () => {
  await removeTrainee()
  await add(otherCoach, trainee)
  // Only one question can be open for a trainee at a time, so this fails until the coach who asked
  // is deleted.
  await expect(add(coach, trainee)).rejects.toMatchObject({ code: '23505' })
  await db.as(owner, (sql) => sql`delete from coaches where email = ${otherCoach}`)
  expect(await add(coach, trainee)).toHaveLength(1)
  expect(await db.sql`select from clients where coach_email = ${otherCoach}`).toHaveLength(1) // their own trainee stays
})

test('only the platform’s owner agrees for somebody else, with the coach who asks', async () => {
  await deviceOf(db, deputy)
  await add(otherCoach, deputy)
  const agreeFor = (me: string, who: string) =>
    db.as(me, async (sql) => (await sql`select agree_for(${deputy}, ${who}) as done`)[0]!.done)
  await expect(agreeFor(otherCoach, otherCoach)).rejects.toThrow('רק מנהל המערכת')
  // Naming a coach who isn't the one asking returns false and changes nothing, so the right name
  // still works on the next call.
  expect(await agreeFor(owner, coach)).toBe(false)
  expect(await agreeFor(owner, otherCoach)).toBe(true)
  expect(
    await db.as(otherCoach, (sql) => sql`select from my_trainees() email where email = ${deputy}`),
  ).toHaveLength(1)
})

test('a trainee whom the owner gives to another coach keeps their data, and the former coach is remembered', async () => {
  const moved = 'moved@example.test'
  const move = (to: string | null) =>
    db.as(owner, (sql) => sql`update clients set coach_email = ${to} where email = ${moved}`)
  await add(coach, moved)
  await db.sql`update clients set client_type = 'freelancer', freelancer_status = 'active', tokens_balance = 250 where email = ${moved}`
  const row = { client_email: moved, coach_email: coach }
  await db.sql`insert into client_ai_reports ${db.sql({ ...row, content: 'דוח' })}`
  await db.sql`insert into signed_documents ${db.sql(row)}`
  // The date lies far ahead, so that the meeting is still to come when the trainee moves and has
  // to be cancelled.
  await db.sql`insert into coach_meetings ${db.sql({ ...row, starts_at: '2099-03-01' })}`
  await move(otherCoach)
  const seen = (table: string) =>
    db.as(
      otherCoach,
      async (sql) => (await sql`select from ${sql(table)} where client_email = ${moved}`).length,
    )
  // Reports and meetings stay behind, but the signed document comes along. This differs from a
  // trainee who agrees to a new coach's question: there the guarded tables stay closed.
  expect([
    await seen('client_ai_reports'),
    await seen('coach_meetings'),
    await seen('signed_documents'),
  ]).toEqual([0, 0, 1])
  expect(await db.sql`select status from coach_meetings where client_email = ${moved}`).toEqual([
    { status: 'cancelled' },
  ])
  // The move turns a freelancer into an ordinary trainee and clears the status, but the 250 tokens
  // must remain.
  expect(
    await db.sql`select client_type, freelancer_status, tokens_balance from clients where email = ${moved}`,
  ).toEqual([{ client_type: 'coaching', freelancer_status: null, tokens_balance: 250 }])
  await move(coach)
  expect(
    await db.as(coach, (sql) => sql`select from client_ai_reports where client_email = ${moved}`),
  ).toHaveLength(1)
  // The coach is the present one again, so only the other coach may be listed as former. Renaming
  // must not make the present coach look like a different, earlier one. The name is changed back
  // because the next steps use it.
  await db.as('server', (sql) => sql`select rename_coach_email(${coach}, 'renamed@example.test')`)
  expect(await db.sql`select coach_email from private.former_coaches where client_email = ${moved}`).toEqual([
    { coach_email: otherCoach },
  ])
  await db.as('server', (sql) => sql`select rename_coach_email('renamed@example.test', ${coach})`)

  // With only the punch card of the earlier coach's studio, the new coach could give them no period.
  await db.sql`update clients set client_type = 'studio', studio_owner_email = ${coach} where email = ${moved}`
  await move(otherCoach)
  expect(await db.sql`select client_type from clients where email = ${moved}`).toEqual([
    { client_type: 'both' },
  ])
})
