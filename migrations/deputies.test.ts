/*
 * Checks how a senior coach shares trainees with a deputy: who may read and change the links, when
 * a deputy sees a trainee, how somebody agrees to become a deputy, and what is cleared when one is
 * removed. Two tables carry it: coach_deputies joins a senior to a deputy, and client_deputies
 * shows one trainee to that deputy. The trainee's own coach_email has to agree with both. The
 * tests share one database and run in order. The hook before each one resets the main links, but
 * other rows stay, so some tests delete or restore their own.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { whoMay } from '../tests/access.ts'
import { smallWorld } from '../tests/database.ts'
import {
  coach,
  deputy,
  deviceOf,
  otherCoach,
  otherTrainee,
  owner,
  studioCoach,
  trainee,
} from '../tests/people.ts'

const db = await smallWorld()

whoMay(db, {
  coach_deputies: {
    row: { senior_email: coach, deputy_email: deputy },
    // A new address avoids the pair that already exists, so an insert is judged by access and not
    // as a duplicate. It also shows that another coach may appoint a deputy of their own.
    signed: (me) => ({ senior_email: me, deputy_email: 'new@example.test' }),
    change: { active: false },
    read: 'coach deputy owner',
    insert: 'coach other-coach owner',
    update: 'coach owner',
    delete: 'coach owner',
  },
  client_deputies: {
    row: { client_email: trainee, deputy_email: deputy, senior_email: coach },
    // Another coach who signs as the senior is still refused, because the trainee isn't theirs.
    signed: (me) => ({ senior_email: me }),
    change: { deputy_email: deputy },
    read: 'coach deputy owner',
    insert: 'coach owner',
    update: 'coach owner',
    delete: 'coach owner',
  },
  pending_changes: {
    row: {
      client_email: trainee,
      deputy_email: deputy,
      senior_email: coach,
      kind: 'training_plan',
      payload: {},
    },
    // Only a deputy can propose, and only under their own address.
    signed: (me) => ({ deputy_email: me }),
    change: { status: 'approved' },
    read: 'coach deputy owner',
    insert: 'deputy',
    update: 'nobody', // the senior decides with decide_proposal
    delete: 'nobody',
  },
})

/**
 * Asks in three ways whether the deputy reaches the trainee: through is_deputy_client, by reading
 * the row itself, and through the server's trainees_of. They must agree, so each call of this
 * helper also checks that the three rules haven't drifted apart.
 */
const seesTrainee = () =>
  db.as(deputy, async (sql) => {
    const [row] = await sql`select is_deputy_client(${trainee}) as told,
      exists (select from clients where email = ${trainee}) as read`
    const byAddress = await db.as('server', (sql) => sql`select * from trainees_of(${deputy})`)
    expect([row!.told, byAddress.length === 1]).toEqual([row!.read, row!.read])
    return row!.read
  })

// Pausing a deputy or moving a trainee in one test would otherwise change what the next one sees.
// Links that a test adds are not removed here.
beforeEach(async () => {
  await db.sql`update coach_deputies set active = true`
  await db.sql`update clients set coach_email = ${coach} where email = ${trainee}`
  await db.sql`update client_deputies set senior_email = ${coach}`
})

test('a deputy sees a trainee while active, and only while the senior is still the trainee’s coach', async () => {
  expect(await seesTrainee()).toBe(true)
  await db.sql`update coach_deputies set active = false`
  expect(await seesTrainee()).toBe(false)
  await db.sql`update coach_deputies set active = true`
  expect(await seesTrainee()).toBe(true)
  // The link still names the former coach and the deputy is still active. The change of coach
  // alone has to end the access.
  await db.sql`update clients set coach_email = ${otherCoach} where email = ${trainee}`
  expect(await seesTrainee()).toBe(false)
})

test('own_team returns each coach’s own team, and nothing else', async () => {
  // Reads the whole team in one call, as one JSON object with a list under each name.
  const teamOf = (me: string) =>
    db.as(me, async (sql) => {
      const [{ found }] = (await sql`select own_team() as found`) as unknown as [
        { found: Record<string, object[]> },
      ]
      return found
    })
  // The team of somebody who has none. Spread into the expectations below, it also proves that the
  // lists they don't mention are empty, since toMatchObject ignores extra fields but not extra
  // list entries.
  const none = {
    seniors: [],
    asking: [],
    trainees: [],
    deputies: [],
    shown: [],
    proposals: [],
    unsettled: [],
  }
  expect(await teamOf(coach)).toMatchObject({
    ...none,
    deputies: [{ deputy_email: deputy, active: true }],
    shown: [{ client_email: trainee, deputy_email: deputy }],
  })
  expect(await teamOf(deputy)).toMatchObject({ ...none, seniors: [coach], trainees: [{ email: trainee }] })
  expect(await teamOf(otherCoach)).toEqual(none)
  // Pausing takes the senior and the trainees away from the deputy's own view too, and not just
  // the access.
  await db.sql`update coach_deputies set active = false`
  expect(await teamOf(deputy)).toEqual(none)
})

test('while the deputy is paused, both coaches’ teams name the pair until it is settled', async () => {
  const unsettled = (me: string) =>
    db.as(me, async (sql) => (await sql`select own_team() -> 'unsettled' as found`)[0]!.found)
  const teams = async () => [await unsettled(coach), await unsettled(deputy), await unsettled(otherCoach)]
  // The senior collected 1000 and 30% of it is the deputy's, so 300 is owed. That is the sum which
  // is settled below.
  await db.sql`insert into receipts ${db.sql({
    receipt_number: 'R-2026-0001',
    coach_email: coach,
    client_email: trainee,
    amount: 1000,
    receipt_date: '2026-01-01',
    split_deputy_email: deputy,
    split_pct: 30,
    split_collector: 'senior',
  })}`
  await db.sql`update coach_deputies set active = false`
  // Both sides get the deputy's address, and the other coach gets nothing. Without this a pause
  // would hide a debt that is still open.
  expect(await teams()).toEqual([[deputy], [deputy], []])
  await db.as(coach, (sql) => sql`select settle_with_deputy(${deputy}, 300)`)
  expect(await teams()).toEqual([[], [], []])
  await db.sql`update coach_deputies set active = true`
})

test('a deleted trainee no longer counts as shown to the deputy', async () => {
  const row = {
    email: 'gone@example.test',
    coach_email: coach,
    coaching_start: '2026-01-01',
    coaching_end: '2099-12-31',
  }
  await db.sql`insert into clients ${db.sql(row)}`
  await db.as(coach, (sql) => sql`select show_to_deputy(${row.email}, ${deputy}, true)`)
  const shown = () =>
    db.as(coach, async (sql) => (await sql`select own_team() -> 'shown' as found`)[0]!.found.length)
  // The trainee from the start and the one just added.
  expect(await shown()).toBe(2)
  await db.as(coach, (sql) => sql`delete from clients where email = ${row.email}`)
  expect(await shown()).toBe(1)
  // Clears what may be left of the link, since later tests read client_deputies whole.
  await db.sql`delete from client_deputies where client_email = ${row.email}`
})

test('a deputy can propose only undecided changes, and only to the trainee’s coach', async () => {
  // The deputy now works for the other coach too. So a proposal sent to that coach is refused
  // because the trainee isn't theirs, and not because the two don't know each other.
  await db.sql`insert into coach_deputies ${db.sql({ senior_email: otherCoach, deputy_email: deputy })}`
  const propose = (row: object) =>
    db.as(
      deputy,
      (sql) =>
        sql`insert into pending_changes ${sql({
          client_email: trainee,
          deputy_email: deputy,
          senior_email: coach,
          kind: 'nutrition_plan',
          payload: sql.json([]),
          ...row,
        })}`,
    )
  // The plain proposal passes, so each refusal below comes from the one column that differs.
  expect((await propose({})).count).toBe(1)
  for (const row of [{ status: 'approved' }, { senior_email: otherCoach }, { client_email: otherTrainee }]) {
    await expect(propose(row)).rejects.toMatchObject({ code: '42501' })
  }
})

test('a new coach can show a trainee to a deputy who already saw the trainee under the former coach', async () => {
  // The previous test may have left this link already.
  await db.sql`insert into coach_deputies ${db.sql({ senior_email: otherCoach, deputy_email: deputy })} on conflict do nothing`
  // There is one link for each trainee and deputy, whoever the senior is. A new coach therefore
  // has to take over the existing row, because a plain insert would meet the former coach's.
  const show = (senior: string) =>
    db.as(
      senior,
      (
        sql,
      ) => sql`insert into client_deputies ${sql({ client_email: trainee, deputy_email: deputy, senior_email: senior })}
        on conflict (client_email, deputy_email) do update set senior_email = excluded.senior_email`,
    )
  await expect(show(otherCoach)).rejects.toMatchObject({ code: '42501' }) // not their trainee yet, so nothing is deleted
  await db.sql`update clients set coach_email = ${otherCoach} where email = ${trainee}`
  await show(otherCoach)
  // The row was taken over and not doubled.
  expect(await db.sql`select senior_email from client_deputies`).toEqual([{ senior_email: otherCoach }])
  expect(await seesTrainee()).toBe(true)
})

test('only a senior coach can open the coach panel to their deputy, and nobody’s role changes by it', async () => {
  const activate = (me: string, email: string) =>
    db.as(me, async (sql) => (await sql`select activate_deputy_coach(${email}) as answer`)[0]!.answer)
  const added = 'added-deputy@example.test'
  // The second deputy is already a senior coach with a panel, to show that activating them leaves
  // their role alone.
  await db.sql`insert into coach_deputies ${db.sql([
    { senior_email: coach, deputy_email: added },
    { senior_email: coach, deputy_email: otherCoach },
    { senior_email: studioCoach, deputy_email: added }, // a coach, but not a senior one
  ])}`

  // This one is a senior coach, but the address isn't their deputy's. The next is linked to it,
  // but has the wrong role.
  expect(await activate(otherCoach, added)).toBe('forbidden')
  expect(await activate(studioCoach, added)).toBe('forbidden')
  expect(await activate(coach, '')).toBe('bad-input')
  expect(await activate(coach, added)).toBe('created')
  expect(await activate(coach, added)).toBe('exists')
  expect(await activate(coach, otherCoach)).toBe('exists')
  // The owner needs no link to the address.
  expect(await activate(owner, 'anybody@example.test')).toBe('created')
  expect(
    await db.sql`select name, role from coaches where email in ${db.sql([added, otherCoach])} order by email`,
  ).toEqual([
    { name: 'added-deputy', role: 'regular' },
    { name: 'מיכל אברהם', role: 'senior' },
  ])
  // A guest may not even call the function, so this is an error and not the answer 'forbidden'.
  await expect(activate('guest', added)).rejects.toThrow('permission denied')
  // The role is set by hand, because db.as would bring an address with it. A local role ends with
  // the transaction, so the connection goes back as it was.
  await db.sql.begin(async (sql) => {
    await sql`set local role signed_in` // a token without an address
    expect(await sql`select activate_deputy_coach(${added}) as answer`).toEqual([{ answer: 'forbidden' }])
  })
  // Nobody can be their own deputy, and here a constraint refuses it rather than row-level
  // security.
  await expect(
    db.as(
      coach,
      (sql) => sql`insert into coach_deputies ${sql({ senior_email: coach, deputy_email: coach })}`,
    ),
  ).rejects.toThrow('check constraint')
})

describe('somebody who has a coach, a panel or an account', () => {
  const appoint = (senior: string, email: string) =>
    db.as(
      senior,
      (sql) => sql`insert into coach_deputies ${sql({ senior_email: senior, deputy_email: email })}`,
    )
  // The question is put into the statement as it stands, so it can be any expression. The session
  // chooses the device from which the person asks.
  const answer = (me: string, question: string, session?: string) =>
    db.as(me, async (sql) => (await sql.unsafe(`select ${question} as answer`))[0]?.answer, session)
  // Shows one appointment from several sides: who is asking, whether it took effect, whether the
  // person can read the link, and whether they have a coach's panel.
  const state = async (email: string) => ({
    asked: (await db.as(email, (sql) => sql`select * from seniors_who_ask()`)).map(({ email }) => email),
    isDeputy: (await db.as(email, (sql) => sql`select from my_seniors()`)).length > 0,
    seesRow:
      (await db.as(email, (sql) => sql`select from coach_deputies where deputy_email = ${email}`)).length > 0,
    hasPanel: (await db.sql`select from coaches where email = ${email}`).length > 0,
  })

  test('is asked, and nothing changes until they enter the panel', async () => {
    await db.sql`update clients set last_seen = now() where email = ${trainee}`
    await appoint(otherCoach, trainee)
    // For an address without a coach, a panel or an account the answer would be 'created'. Here
    // the senior learns only that the other side has yet to agree.
    expect(await answer(otherCoach, `activate_deputy_coach('${trainee}')`)).toBe('waiting')
    const waiting = { asked: [otherCoach], isDeputy: false, seesRow: false, hasPanel: false }
    expect(await state(trainee)).toEqual(waiting)

    // The trainee's coach knows their password. So only a device with a key of the trainee's own can agree.
    const [byPassword, byMail] = [await deviceOf(db, trainee, coach), await deviceOf(db, trainee)]
    expect(await answer(trainee, 'agree_as_deputy()', byPassword)).toBe('unproved')
    expect(await state(trainee)).toEqual(waiting)
    expect(await answer(trainee, 'agree_as_deputy()', byMail)).toBe('agreed')
    // Agreeing does everything at once: the question is gone, the link counts and the panel
    // exists.
    expect(await state(trainee)).toEqual({ asked: [], isDeputy: true, seesRow: true, hasPanel: true })
    expect(await answer(trainee, 'agree_as_deputy()')).toBe('none')
  })

  test('is asked in the panel if they have one, and answers each senior coach separately', async () => {
    // An earlier test linked this coach as a deputy, which would spoil the question here.
    await db.sql`delete from coach_deputies where deputy_email = ${otherCoach}`
    await appoint(coach, otherCoach)
    const [byPassword, byMail] = [await deviceOf(db, otherCoach, 'platform'), await deviceOf(db, otherCoach)]
    // With a panel, agreeing in general settles nothing. The answer must name the senior, as in
    // the next line, where the device is what stops it.
    expect(await answer(otherCoach, 'agree_as_deputy()', byMail)).toBe('asked')
    expect(await answer(otherCoach, `agree_as_deputy('${coach}')`, byPassword)).toBe('unproved')
    expect(await state(otherCoach)).toMatchObject({ asked: [coach], isDeputy: false })
    expect(await answer(otherCoach, `decline_as_deputy('${coach}')`)).toBe(true)
    // After declining there is nothing left to agree to, even from a device that would do.
    expect(await answer(otherCoach, `agree_as_deputy('${coach}')`, byMail)).toBe('none')
    // The senior asks again by making the link active, and this time it can be agreed to.
    await db.as(
      coach,
      (sql) => sql`update coach_deputies set active = true where deputy_email = ${otherCoach}`,
    )
    expect(await answer(otherCoach, `agree_as_deputy('${coach}')`, byMail)).toBe('agreed')
    expect(await state(otherCoach)).toMatchObject({ asked: [], isDeputy: true })
    expect(await answer(otherCoach, `decline_as_deputy('${coach}')`)).toBe(false) // already agreed
  })

  test.each([
    ['a senior coach', otherCoach, true],
    ['somebody with an account', 'signed-in@example.test', true],
    ['a new address', 'new-deputy@example.test', false],
    ['a visitor who only asked for the self-serve track', 'visitor@example.test', false],
  ])('%s (%s) is asked first: %s', async (_who, email, isAsked) => {
    // This and the request below run for every row of the table, so an account that exists already
    // must not be an error.
    await db.sql`insert into identity.accounts (email) values ('signed-in@example.test') on conflict do nothing`
    await db.as(
      'guest',
      (sql) => sql`select request_freelancer('x', 'visitor@example.test', null, null, 'v1')`,
    )
    await db.sql`delete from coach_deputies where deputy_email = ${email}`
    // Typed with a space and in capitals. The state is then looked up by the plain address, so the
    // link has to be stored in that form.
    await appoint(coach, ` ${email.toUpperCase()}`)
    // The two are opposites: whoever isn't asked is a deputy at once.
    expect(await state(email)).toMatchObject({ asked: isAsked ? [coach] : [], isDeputy: !isAsked })
  })

  test('is asked if they work for another senior, even if nobody has signed in with the address yet', async () => {
    await appoint(otherCoach, 'shared@example.test')
    await appoint(coach, 'shared@example.test')
    // The first senior isn't listed, because that link took effect at once. Having it is what
    // makes the second one ask.
    expect((await state('shared@example.test')).asked).toEqual([coach])
  })

  test('can’t be made to agree by the senior, or to replace a deputy who has agreed', async () => {
    // Tries the update on the senior's own row, which they may otherwise change, for example to
    // pause the deputy.
    const change = (row: object) =>
      db.as(coach, (sql) => sql`update coach_deputies set ${sql(row)} where deputy_email = ${deputy}`)
    await expect(change({ agreed_at: new Date() })).rejects.toMatchObject({ code: '42501' })
    await expect(change({ deputy_email: otherTrainee })).rejects.toMatchObject({ code: '42501' })
  })
})

test('a removed deputy who is asked again starts without trainees, and one who never signed in leaves their address free', async () => {
  const dismiss = (email: string) =>
    db.as(coach, (sql) => sql`delete from coach_deputies where deputy_email = ${email}`)
  const appoint = (email: string) =>
    db.as(
      coach,
      (sql) => sql`insert into coach_deputies ${sql({ senior_email: coach, deputy_email: email })}`,
    )
  // A device shows that the deputy has signed in, unlike the mistyped address below.
  await deviceOf(db, deputy)
  await dismiss(deputy)
  await appoint(deputy)
  // Agrees on the deputy's behalf. Otherwise the empty list below could just mean that they hadn't
  // agreed yet.
  await db.sql`update coach_deputies set agreed_at = now() where deputy_email = ${deputy}`
  expect(await db.as(deputy, (sql) => sql`select * from deputy_trainees()`)).toEqual([])
  const shown = { client_email: trainee, deputy_email: deputy, senior_email: coach }
  // Shows the trainee again, since later tests expect the link.
  await db.as(coach, (sql) => sql`insert into client_deputies ${sql(shown)}`)

  const mistyped = 'mistyped@example.test'
  const isKnown = async () =>
    (await db.as('server', (sql) => sql`select is_known_address(${mistyped}) as known`))[0]!.known
  await appoint(mistyped)
  // Makes a panel for the address, and the next line adds an account that the deputy never used.
  // Removing the deputy has to clear both, or the address would stay taken.
  await db.as(coach, (sql) => sql`select activate_deputy_coach(${mistyped})`)
  await db.sql`insert into identity.accounts (email, password_hash, lender) values (${mistyped}, 'x', ${coach})`
  expect(await isKnown()).toBe(true)
  await dismiss(mistyped)
  expect(await isKnown()).toBe(false)
  expect(await db.sql`select from identity.accounts where email = ${mistyped}`).toHaveLength(0)

  // A studio's coach does the same.
  await db.as('server', (sql) => sql`select add_studio_coach(${coach}, ${mistyped}, 'x')`)
  expect(await isKnown()).toBe(true)
  await db.as(coach, (sql) => sql`delete from studio_coaches where coach_email = ${mistyped}`)
  expect(await isKnown()).toBe(false)
})

test('with a removed deputy, only their coming meetings with the senior’s trainees are cancelled, and the trainees are told', async () => {
  // The default is a summer day far ahead. 15:30 UTC is 18:30 in Israel then, the hour that the
  // message below must show.
  const meeting = (coach_email: string, client_email: string, starts_at = '2099-07-05T15:30Z') => ({
    coach_email,
    client_email,
    starts_at,
  })
  // The deputy's meeting with this trainee isn't the senior's business, so it has to stay.
  await db.sql`update clients set coach_email = ${otherCoach} where email = ${otherTrainee}`
  await db.sql`insert into coach_meetings ${db.sql([
    meeting(deputy, trainee),
    meeting(deputy, trainee, '2026-01-01'),
    meeting(deputy, otherTrainee),
    meeting(coach, trainee),
  ])}`
  // Keeps both addresses of the deleted link, to put it back at the end.
  const [link] =
    await db.sql`delete from coach_deputies where (senior_email, deputy_email) = (${coach}, ${deputy}) returning senior_email, deputy_email`
  // Only the first goes. The second is past, the third is with another coach's trainee, and the
  // last is the senior's own.
  expect(await db.sql`select status from coach_meetings order by id`).toEqual(
    ['cancelled', 'scheduled', 'scheduled', 'scheduled'].map((status) => ({ status })),
  )
  // One message for one cancelled meeting. It is written in the senior's thread and name, because
  // the deputy no longer has a place there.
  expect(
    await db.sql`select coach_email, client_email, sender_email, content, is_automatic from messages`,
  ).toEqual([
    {
      coach_email: coach,
      client_email: trainee,
      sender_email: coach,
      content: '❌ הפגישה עם יעל כהן ב-05.07 · 18:30 שעון ישראל בוטלה.',
      is_automatic: true,
    },
  ])
  await db.sql`insert into coach_deputies ${db.sql(link!)}`
  await db.sql`insert into client_deputies ${db.sql({ client_email: trainee, ...link! })}`
})

test('the address of the public site’s coach is kept for them until they sign up', async () => {
  const site = 'site@example.test'
  // From here on the address is reserved, although nobody has signed up with it.
  await db.sql`update private.settings set brand_coach = ${site}`
  const appoint = (me: string) =>
    db.as(me, (sql) => sql`insert into coach_deputies ${sql({ senior_email: me, deputy_email: site })}`)
  await expect(appoint(coach)).rejects.toThrow('שמורה למאמן של האתר')
  // Taking the address as a trainee is refused in the same way as taking it as a deputy.
  const train = db.as(
    coach,
    (sql) =>
      sql`insert into clients (email, coach_email, coaching_start, coaching_end) values (${site}, ${coach}, '2026-01-01', '2027-01-01')`,
  )
  await expect(train).rejects.toThrow('שמורה למאמן של האתר')
  const hire = (by: string) =>
    db.as('server', async (sql) => (await sql`select add_studio_coach(${by}, ${site}, 'x') as done`)[0]!.done)
  // The server function answers false where the inserts above raise an error.
  expect(await hire(coach)).toBe(false)
  // The person themselves can sign up, and waiting for a role is already enough to end the
  // reservation.
  await db.as(site, (sql) => sql`insert into coaches (email, role) values (${site}, 'pending')`)
  await appoint(coach) // now they are asked
  expect(await db.as(site, (sql) => sql`select email from seniors_who_ask()`)).toEqual([{ email: coach }])
})

test('a deputy’s self-test shows what is missing', async () => {
  // Returns the rows as plain lists of step, result and detail, so the tests below can pick them
  // by position.
  const selftest = (client: string) =>
    db.as(deputy, (sql) => sql`select * from deputy_selftest(${client})`.values())
  expect(await selftest(trainee)).toEqual([
    ['מחובר', true, deputy],
    ['קיים כמאמן', true, 'נדרש כדי להיכנס לפאנל'],
    ['סגן פעיל', true, expect.stringContaining(coach)],
    ['המתאמן הונגש', true, trainee],
    ['רואה את המתאמן', true, 'דרך מדיניות הקריאה'],
  ])
  // Being signed in, a coach and an active deputy doesn't depend on the trainee, so only the last
  // two steps fail.
  expect((await selftest(otherTrainee)).map((row) => row[1])).toEqual([true, true, true, false, false])
  await db.sql`update coach_deputies set active = false`
  // With the link paused no senior is found, so the detail says that there is none instead of
  // giving an address.
  expect((await selftest(trainee))[2]).toEqual(['סגן פעיל', false, 'אין'])
})
