/*
 * Runs the database functions behind self-serve training against a single test database: asking
 * for a track, approval and renewal, expiry, credits, own plans and the move to or from a coach.
 * Requests are made as a guest or a signed-in person, the owner answers them, and the tests then
 * read the tables directly to see what was stored. Rows outlive the test that made them, so order
 * matters: the person approved for credits and time is the one who later buys packs and saves
 * plans. Tests that would disturb later counts or limits delete their rows or put them back.
 */
import { describe, expect, test } from 'vitest'
import { calendarDay as day } from '../example/days.ts'
import { smallWorld } from '../tests/database.ts'
import { coach, otherCoach, otherTrainee, owner, trainee } from '../tests/people.ts'

const db = await smallWorld()

/**
 * Runs one SQL expression as the given person and returns its value. The question becomes part of
 * the statement's text, so it can hold casts, several arguments or a field of a returned row; what
 * is listed in values goes in as parameters $1, $2 and so on.
 */
const ask = (me: string, question: string, ...values: (string | number | null)[]) =>
  db.as(me, async (sql) => (await sql.unsafe(`select ${question} as answer`, values))[0]!.answer)
/**
 * Sends the form as a guest, with defaults that are valid, so a test names just the answer it is
 * about. The blank third argument is the phone, which is expected to be stored as null.
 */
const request = ({
  name = 'נועה',
  email = 'noa@example.test',
  waiver = 'v3',
  plan = null as string | null,
}) => ask('guest', "request_freelancer($1, $2, ' ', null, $3, $4)", name, email, waiver, plan)
/**
 * The dates are selected a second time as text, and the later column of the same name wins in the
 * result object. That makes them comparable with the strings from day(). Without a matching row
 * the result is undefined.
 */
const row = async (email: string) =>
  (
    await db.sql`select *, coaching_start::text, coaching_end::text, pending_since::text, freelancer_since::text
      from clients where email = ${email}`
  )[0]

describe('a visitor who asks to train without a coach', () => {
  test('gets one row, with the owner as coach, and waits', async () => {
    const received = { ok: true, status: 'received' }
    // The address is trimmed and put in lower case, so the next request, with the plain address,
    // meets the same row. It gets the same answer, but the first name stays. The end lies one day
    // before the start, so a waiting person has no running period.
    expect(await request({ email: ' Noa@Example.TEST ', plan: 'm6' })).toEqual(received)
    expect(await request({ name: 'אחרת' })).toEqual(received)
    expect(await row('noa@example.test')).toMatchObject({
      name: 'נועה',
      phone: null,
      coach_email: owner,
      coaching_start: day(0),
      coaching_end: day(-1),
      freelancer_status: 'pending',
      freelancer_plan: 'm6',
      pending_since: day(0),
      tokens_balance: null,
      waiver_version: 'v3',
    })
  })

  test('can renew a request that nobody answered in time, but only signed in: anybody can type an address', async () => {
    const email = 'again@example.test'
    const signedIn = (plan: string, me = email) =>
      ask(me, "request_freelancer('גל', $1, null, null, 'v4', $2)", email, plan)
    // While a request waits, a second one from a guest gets no error but changes nothing: the plan
    // stays m1.
    await request({ email, plan: 'm1' })
    await request({ email, plan: 'm6' })
    expect(await row(email)).toMatchObject({ freelancer_plan: 'm1' })
    // Moves the request to yesterday, because with today's date one couldn't tell whether the
    // correction below kept pending_since or set it again.
    await db.sql`update clients set pending_since = ${day(-1)} where email = ${email}`
    await signedIn('m6') // a correction, which waits no longer than the request
    expect(await row(email)).toMatchObject({ name: 'גל', freelancer_plan: 'm6', pending_since: day(-1) })
    await db.sql`update clients set freelancer_status = 'expired', pending_since = ${day(-9)} where email = ${email}`
    // The whole row is kept for comparison: neither a guest nor somebody signed in under another
    // address may change any column of an expired request.
    const expired = await row(email)
    await request({ email, name: 'מישהו', plan: 'm6' })
    await signedIn('m6', trainee)
    expect(await row(email)).toEqual(expired)
    // Signed in under the address itself, the expired request starts afresh: it waits from today,
    // with the new plan and the newly signed version.
    await signedIn('m6')
    const asked = {
      name: 'גל',
      freelancer_status: 'pending',
      freelancer_plan: 'm6',
      pending_since: day(0),
      waiver_version: 'v4',
    }
    expect(await row(email)).toMatchObject(asked)
    // A former self-serve trainee whose request expired may renew as well. With a coach and an end
    // far ahead, the same call is refused.
    await db.sql`update clients set client_type = 'freelancer', freelancer_status = 'expired' where email = ${email}`
    await signedIn('m1')
    expect(await row(email)).toMatchObject({ freelancer_status: 'pending', freelancer_plan: 'm1' })
    await db.sql`update clients set client_type = 'coaching', freelancer_status = null, freelancer_since = null,
      coach_email = ${otherCoach}, coaching_end = '2099-01-01' where email = ${email}`
    await expect(signedIn('m1')).rejects.toThrow('כשאין ליווי פעיל')
    await db.sql`delete from clients where email = ${email}`
  })

  test('has no coach until approved: they can’t read or write messages, or store files', async () => {
    // Two people ask and one is approved. Each write below is tried by both, so a refusal comes
    // from the missing approval and not from a row that is wrong in itself.
    const [me, other] = ['asked@example.test', 'in@example.test']
    for (const email of [me, other]) await request({ email })
    await ask(owner, 'approve_freelancer($1)', other)
    await db.sql`insert into group_messages (coach_email, sender_email) values (${owner}, ${owner})`
    const file = (who: string) => ({ bucket: 'client-files', path: `messages/${who}/1.jpg`, size: 1 })
    // Each entry builds its row for the person who writes, as the sender or author has to be that
    // same person in both attempts.
    const attempts: [string, (who: string) => object][] = [
      ['messages', (who) => ({ coach_email: owner, client_email: who, sender_email: who })],
      ['group_messages', (who) => ({ coach_email: owner, sender_email: who })],
      ['feed_posts', (who) => ({ coach_email: owner, author_email: who })],
      ['coach_notifications', (who) => ({ coach_email: owner, client_email: who })],
      ['storage.files', file],
    ]
    for (const [table, row] of attempts) {
      // The driver splits a name at the dot when it quotes it, so 'storage.files' becomes a schema
      // and a table. Code 42501 is PostgreSQL's insufficient privilege, which row-level security
      // also raises for a refused insert.
      const write = (who: string) => db.as(who, (sql) => sql`insert into ${sql(table)} ${sql(row(who))}`)
      await expect(write(me), table).rejects.toMatchObject({ code: '42501' })
      await write(other)
    }
    // Selects no columns, as the number of rows is enough. The approved person sees two messages,
    // the owner's and the one they wrote in the loop; the waiting person sees none.
    const read = (who: string) => db.as(who, (sql) => sql`select from group_messages`)
    expect([(await read(me)).length, (await read(other)).length]).toEqual([0, 2])
  })

  test('takes the place of a coach who only asks them, and is told if they are registered, but only signed in', async () => {
    const email = 'former@example.test'
    const row = { coaching_start: '2026-01-01', coaching_end: '2099-12-31' }
    // The first coach adds the address and removes it again, then the second adds it and leaves it
    // there. That second row is the one which is merely asked, as is_asked shows below.
    for (const me of [coach, otherCoach]) {
      await db.as(me, (sql) => sql`insert into clients ${sql({ email, coach_email: me, ...row })}`)
      if (me === coach) await db.as(me, (sql) => sql`delete from clients where email = ${email}`)
    }
    await request({ email }) // anybody can type an address, also a coach who doesn't want the next one to ask
    expect(await db.sql`select coach_email, is_asked from clients where email = ${email}`).toEqual([
      { coach_email: otherCoach, is_asked: true },
    ])
    const own = (me: string) => ask(me, "request_freelancer('x', $1, null, null, 'v3')", me)
    // Signed in, the same request replaces the asking coach: the row goes to the owner, is_asked
    // is cleared and the request waits.
    await own(email)
    expect(
      await db.sql`select coach_email, is_asked, freelancer_status from clients where email = ${email}`,
    ).toEqual([{ coach_email: owner, is_asked: false, freelancer_status: 'pending' }])
    // The trainee and the coach get a plain refusal here because they ask for their own address. A
    // guest who types a coach's address gets the usual answer instead.
    for (const me of [trainee, coach]) await expect(own(me)).rejects.toThrow('כשאין ליווי פעיל')
    await db.sql`delete from clients where email = ${email}`
  })

  test('is refused when too many have asked that day, unless they are signed in', async () => {
    // Fills the day with 200 requests in one statement. Waiting rows from earlier tests may count
    // too, so this shows that a limit exists but not its exact number.
    await db.sql`insert into clients (email, coach_email, coaching_start, coaching_end, freelancer_status, pending_since)
      select n || '@example.test', ${owner}, now(), now(), 'pending', ${day(0)} from generate_series(1, 200) n`
    await expect(request({ email: 'late@example.test' })).rejects.toThrow('היום התקבלו פניות רבות')
    const me = 'late@example.test'
    const question = "request_freelancer('נועה', $1, null, null, 'v3')"
    expect(await ask(me, question, me)).toMatchObject({ status: 'received' })
    // The generated addresses are a number before the @, which the pattern matches. If they
    // stayed, guest requests in the tests below would be refused for the rest of the day.
    await db.sql`delete from clients where email ~ '^[0-9]+@' or email = ${me}`
  })

  test('can’t find out who is a coach or the owner, and can’t make a trainee of them', async () => {
    for (const email of [coach, owner]) {
      // The answer is the same as for a new address, so it gives nothing away; that no row was
      // made can be seen only in the table.
      expect(await request({ email })).toMatchObject({ status: 'received' })
      expect(await row(email)).toBeUndefined()
    }
  })

  // Each case spoils one answer of a form that is otherwise valid, so the message belongs to that
  // answer. The address passed below is a default, which the cases about addresses override.
  test.each([
    [{ email: 'noa@example' }, 'כתובת מייל לא תקינה'],
    [{ email: 'no a@example.test' }, 'כתובת מייל לא תקינה'],
    [{ email: 'a@b@example.test' }, 'כתובת מייל לא תקינה'],
    [{ name: ' ' }, 'חסר שם'],
    [{ waiver: '' }, 'לא נחתם התקנון'],
    [{ plan: 'm12' }, 'מסלול לא מוכר'],
  ])('%j gets the error: %s', async (answers, message) => {
    await expect(request({ email: 'new@example.test', ...answers })).rejects.toThrow(message)
  })
})

test('an approval adds the track’s credits and time, and a renewal adds them again', async () => {
  await request({ email: 'gal@example.test', plan: 'm1' })
  // Without a number of tokens the plan decides: 250 for m1. A given number replaces the plan's
  // credits but not its time, so the call with 10 leads to a balance of 260 and still adds a
  // month.
  const approve = (me = owner, tokens: number | null = null) =>
    ask(me, 'approve_freelancer($1, $2)', 'gal@example.test', tokens)
  await expect(approve(coach)).rejects.toThrow('רק בעל הפלטפורמה מאשר פרילנסר')
  await expect(ask(owner, "approve_freelancer('nobody@example.test')")).rejects.toThrow('המתאמן לא נמצא')

  const first = { email: 'gal@example.test', since: day(0), plan: 'm1' }
  expect(await approve()).toEqual({ ...first, balance: 250, tokens: 250 })
  // The second month is added to the end of the first, not two months to the start. From 31
  // January that gives 28 February and then 28 March, while two months at once would give 31
  // March.
  const [months] = await db.sql`select (${day(0)}::date + interval '1 month')::date::text as one,
    ((${day(0)}::date + interval '1 month')::date + interval '1 month')::date::text as two`
  expect(await row('gal@example.test')).toMatchObject({
    client_type: 'freelancer',
    freelancer_status: 'active',
    coaching_start: day(0),
    coaching_end: months!.one,
  })
  expect(await approve(owner, 10)).toEqual({ ...first, balance: 260, tokens: 10 })
  expect((await row('gal@example.test'))!.coaching_end).toBe(months!.two)

  // The period is long over now. Six months counted from that old end would be over too, so the
  // query below checks that the new end lies six months after coaching_start instead.
  await db.sql`update clients set freelancer_plan = 'm6', coaching_end = '2020-01-01' where email = 'gal@example.test'`
  expect(await approve()).toMatchObject({ plan: 'm6', tokens: 1500 })
  const [fits] = await db.sql`
    select coaching_end = coaching_start + interval '6 months' as fits from clients where email = 'gal@example.test'`
  expect(fits!.fits).toBe(true)
})

test('the owner approves only the state that was shown', async () => {
  const email = 'shown@example.test'
  await request({ email, plan: 'm1' })
  // The third argument says what the owner saw: true for a renewal, false for a first approval. If
  // the row is in the other state, the answer is null and nothing is added.
  const approve = (renew: boolean) =>
    db.as(
      owner,
      async (sql) => (await sql`select approve_freelancer(${email}, null, ${renew}) as answer`)[0]!.answer,
    )
  expect(await approve(true)).toBeNull()
  // Both calls start together, as with a double click. One finds the request waiting and the other
  // gets null, so credits are added once: 250, and 500 only after the real renewal.
  const answers = await Promise.all([approve(false), approve(false)])
  expect(answers.filter(Boolean)).toMatchObject([{ balance: 250 }])
  expect(await approve(true)).toMatchObject({ balance: 500 })
  await expect(ask(owner, 'approve_freelancer($1)', trainee)).rejects.toThrow('המתאמן בליווי של מאמן')
  await db.sql`delete from clients where email = ${email}`
})

// The working week runs from Sunday to Thursday. Five days after a Sunday are Monday to Thursday
// and then the next Sunday, a week later. Zero or a negative number gives back the start, even on
// a Friday.
test.each([
  ['2026-03-05', 3, '2026-03-10'], // Thursday to Tuesday
  ['2026-03-06', 1, '2026-03-08'], // Friday to Sunday
  ['2026-03-07', 5, '2026-03-12'], // Saturday to Thursday
  ['2026-03-01', 5, '2026-03-08'],
  ['2026-03-06', 0, '2026-03-06'],
  ['2026-03-06', -2, '2026-03-06'],
])('%s plus %i working days is %s', async (from, days, to) => {
  expect(await ask(coach, 'add_business_days($1, $2)::text', from, days)).toBe(to)
})

test('people whose request lapsed are told, if they may ask again: first those who have trained here', async () => {
  const past = { coaching_end: day(-30), plan_type: 'ליווי חודשי' }
  // Each key becomes the address, and its fields override the defaults in the loop, so an entry
  // shows just what makes it special. A request of 14 days ago is still told and one of 15 is not.
  // An earlier notice counts if it came on the day of the request (told), but not if it came long
  // before it (track).
  const requests = {
    oldest: { pending_since: day(-14) },
    marked: { freelancer_status: 'expired', pending_since: day(-13) },
    seen: { last_seen: new Date() },
    track: { client_type: 'freelancer', last_seen: new Date(), lapse_told: day(-60), pending_since: day(-9) },
    left: { ...past, coach_email: coach, pending_since: day(-12) },
    'coach-gone': { coach_email: 'removed@example.test', coaching_end: day(30), pending_since: day(-11) },
    // not told
    older: { pending_since: day(-15) },
    waits: { pending_since: day(-3) },
    approved: { freelancer_status: 'active' },
    told: { lapse_told: day(-8) },
    coached: { ...past, coach_email: coach, coaching_end: day(30) },
    renews: { ...past, coach_email: coach, auto_renew: true },
    'punch-card': { ...past, coach_email: coach, client_type: 'studio' },
  }
  for (const [name, more] of Object.entries(requests)) {
    const asked = {
      coach_email: owner,
      freelancer_status: 'pending',
      pending_since: day(-8),
      coaching_start: day(-40),
      coaching_end: day(-9),
    }
    // The spread order matters: the fields in more come last and win over the defaults in asked.
    await db.sql`insert into clients ${db.sql({ email: `${name}@lapsed.test`, ...asked, ...more })}`
  }
  // Requests left by other tests are filtered out by their domain. Those with last_seen are
  // expected first, then the rest from the oldest request to the newest: 14, 13, 12 and 11 days
  // ago.
  const lapsed = await db.as(
    'server',
    (sql) =>
      sql`select split_part(email, '@', 1) as name from lapsed_requests() where email like '%@lapsed.test'`,
  )
  expect(lapsed.map(({ name }) => name)).toEqual(['track', 'seen', 'oldest', 'marked', 'left', 'coach-gone'])
  await db.sql`delete from clients where email like '%@lapsed.test'`
})

test('requests that nobody answered for three working days expire', async () => {
  await request({ email: 'late@example.test' })
  // Any eight days in a row hold at least five working days, so three have passed whatever weekday
  // the tests run on.
  await db.sql`update clients set pending_since = ${day(-8)} where email = 'late@example.test'`
  await expect(ask(coach, 'expire_freelancer_requests()')).rejects.toThrow('רק בעל הפלטפורמה')
  // The answer is the number of requests that expired. It is 1 only because the tests above
  // removed their own old requests.
  expect(await ask(owner, 'expire_freelancer_requests()')).toBe(1)
  expect((await row('late@example.test'))!.freelancer_status).toBe('expired')
})

test('a self-serve trainee can ask for another track, which the owner approves or leaves unanswered', async () => {
  const state = async () => {
    const [row] = await db.sql`
      select freelancer_status, freelancer_plan, client_type from clients where email = ${otherTrainee}`
    return Object.values(row!)
  }
  // Turns an existing trainee into a self-serve one on m3 directly in the table. The approval that
  // follows gives them a running period, without which they couldn't ask for another track.
  await db.sql`update clients set client_type = 'freelancer', freelancer_status = 'active', coach_email = ${owner},
    freelancer_plan = 'm3' where email = ${otherTrainee}`
  await ask(owner, 'approve_freelancer($1)', otherTrainee)
  // The function returns a whole row, of which the parentheses pick one field. Asking again before
  // an answer replaces the wish, so m6 takes the place of m1.
  const want = (plan: string, me = otherTrainee, version = 'v2') =>
    ask(me, '(ask_for_track($1, $2)).freelancer_plan', plan, version)
  await expect(want('m9')).rejects.toThrow('מסלול לא מוכר')
  await expect(want('m6', otherTrainee, ' ')).rejects.toThrow('לא נחתם התקנון')
  for (const me of [trainee, coach]) await expect(want('m6', me)).rejects.toThrow('כשאין ליווי פעיל')
  expect([await want('m1'), await want('m6')]).toEqual(['m1', 'm6'])
  // The fourth argument is the plan that the owner saw. It is m1 while the trainee now wants m6,
  // so the answer is null and the request keeps waiting.
  expect(await ask(owner, `approve_freelancer('${otherTrainee}', null, true, 'm1')`)).toBeNull() // not the plan that was shown
  expect(await state()).toEqual(['pending', 'm6', 'freelancer'])
  // An unanswered wish for another track doesn't end the current one: when it expires, the status
  // goes back to active and the plan to m3.
  await db.sql`update clients set pending_since = '2026-01-01' where email = ${otherTrainee}`
  expect(await ask(owner, 'expire_freelancer_requests()')).toBe(1)
  expect(await state()).toEqual(['active', 'm3', 'freelancer'])

  // Gives both dates a known value, so that it shows below whether the renewal moved coached_since
  // or stored the old period as an earlier one.
  await db.sql`update clients set coaching_start = '2026-01-05', coached_since = '2026-01-05' where email = ${otherTrainee}`
  await want('m1')
  const renewed = await ask(owner, `approve_freelancer('${otherTrainee}', null, true)`)
  expect(renewed).toMatchObject({ plan: 'm1', tokens: 250 })
  expect(await state()).toEqual(['active', 'm1', 'freelancer'])
  // A track is no correction of the one before, and no form takes it back.
  const [track] =
    await db.sql`select coached_since::text as since, earlier_period as earlier from clients where email = ${otherTrainee}`
  expect(track).toEqual({ since: '2026-01-05', earlier: null })
  await db.sql`update clients set client_type = 'coaching', freelancer_status = null, coach_email = ${otherCoach}
    where email = ${otherTrainee}`
})

test('who was moved from the track to a coach has no period there at first, and can come back with their credits', async () => {
  const email = 'between@example.test'
  await request({ email, plan: 'm1' })
  await ask(owner, 'approve_freelancer($1)', email)
  // Changes nothing but the coach. The new client_type and has_own_dates that the test expects are
  // set by the database in the same update.
  const move = (coach_email: string) =>
    db.as(owner, (sql) => sql`update clients set ${sql({ coach_email })} where email = ${email}`)
  const state = async () => {
    const [row] =
      await db.sql`select client_type, has_own_dates, running_plan, tokens_balance, private.has_period(c) as has_period
      from clients c where email = ${email}`
    return { ...row }
  }
  // The credits and the running plan go along to the coach, but the dates aren't the coach's own,
  // so there is no period yet. Even so, the person counts as coached and can't ask for a track.
  await move(coach)
  const moved = { client_type: 'coaching', has_own_dates: false, running_plan: 'm1', tokens_balance: 250 }
  expect(await state()).toEqual({ ...moved, has_period: false })
  await expect(ask(email, "(ask_for_track('m3', 'v4')).email")).rejects.toThrow('כשאין ליווי פעיל')
  await move(owner)
  await ask(email, "request_freelancer('גל חדש', $1, '0525550019', null, 'v4', 'm3')", email)
  expect(await db.sql`select name, phone from clients where email = ${email}`).toEqual([
    { name: 'גל חדש', phone: '0525550019' },
  ])
  // Zero tokens is a real number here, unlike null: nothing is added, and the balance stays 250
  // although m3 is approved.
  expect(await ask(owner, `approve_freelancer('${email}', 0, false, 'm3')`)).toMatchObject({
    balance: 250,
    plan: 'm3',
  })
  // Three months are at most 92 days, so a result above 110 can only come from keeping the month
  // that was left.
  const [row] = await db.sql`select coaching_end - current_date as days from clients where email = ${email}`
  expect(row!.days).toBeGreaterThan(110) // the month that was left, and three more
  await db.sql`delete from clients where email = ${email}`
})

describe('a self-serve trainee', () => {
  // This person got a track in the approval test above, and the tests in this block need it to be
  // still running.
  const me = 'gal@example.test'

  test('can ask for packs of credits at a fixed price, one request at a time', async () => {
    const packs = (who: string, count: number | null) => ask(who, 'request_client_tokens($1)', count)
    expect(await packs(me, 1)).toEqual({ ok: true, tokens: 250, price: 100 })
    // One request may wait at a time, so the first has to go before the next can be made.
    await db.sql`delete from token_requests`
    await expect(packs(me, 11)).rejects.toThrow('כמות לא תקינה')
    await expect(packs(me, 0)).rejects.toThrow('כמות לא תקינה')
    await expect(packs(trainee, 1)).rejects.toThrow('רק מתאמן עצמאי מבקש טוקנים כאן')
    // Two requests at the same moment must not both get through: one is stored, with 3 × 250
    // tokens for 3 × 100, and the other is rejected. The row stands under the trainee's own
    // address, as there is no coach.
    const answers = await Promise.allSettled([packs(me, 3), packs(me, 3)])
    expect(answers.map((answer) => answer.status).sort()).toEqual(['fulfilled', 'rejected'])
    await expect(packs(me, null)).rejects.toThrow('כבר יש לך בקשה שממתינה לאישור')
    expect(
      await db.sql`select coach_email, tokens, price, status, requester_kind from token_requests`,
    ).toEqual([{ coach_email: me, tokens: 750, price: 300, status: 'pending', requester_kind: 'freelancer' }])
  })

  test('can save their own plan and menu; a trainee with a coach can’t', async () => {
    // The plan is sent as text and parsed by the database. So the cases can tell a JSON null, the
    // string 'null', from an SQL null; both are refused, while an empty list is a valid plan.
    const save = (who: string, kind: string, plan: string | null) =>
      ask(who, 'save_own_plan($1, $2::text::jsonb)', kind, plan)
    expect(await save(me, 'training', '[{"day": "A"}]')).toBe(true)
    expect(await save(me, 'training', '[]')).toBe(true)
    expect(await save(me, 'nutrition', '[]')).toBe(true)
    expect(await db.sql`select plan from training_plans`).toEqual([{ plan: [] }])
    await expect(save(trainee, 'training', '[]')).rejects.toThrow('הגישה אינה בתוקף')
    await expect(save(me, 'sleep', '[]')).rejects.toThrow('סוג לא מוכר')
    for (const plan of ['{}', 'null', null]) {
      await expect(save(me, 'training', plan)).rejects.toThrow('תוכנית לא תקינה')
    }
    const { coaching_end } = (await row(me))!
    const end = (day: string) => db.sql`update clients set coaching_end = ${day} where email = ${me}`
    // An end of today already closes saving, so coaching_end is the first day without access. The
    // old end is put back afterwards for the tests that follow.
    await end(new Date().toISOString().slice(0, 10))
    await expect(save(me, 'training', '[]')).rejects.toThrow('הגישה אינה בתוקף')
    await expect(ask(me, `save_own_day_targets('{"rest": 2000}')`)).rejects.toThrow('הגישה אינה בתוקף')
    await end(coaching_end)
  })

  test('can’t overwrite a plan that was stored after the one they started from', async () => {
    const save = (kind: string, day: string, seen: string | null) =>
      ask(me, 'save_own_plan($1, $2::text::jsonb, $3)', kind, `["${day}"]`, seen)
    for (const [kind, table] of [
      ['training', 'training_plans'],
      ['nutrition', 'nutrition_plans'],
    ] as const) {
      // The time is read as text because a JavaScript Date would cut the microseconds, and the
      // value could then fail to match the stored one.
      const stored = async () =>
        (
          await db.sql`select plan, updated_at::text as at from ${db.sql(table)} where client_email = ${me}`
        )[0]!
      // Null skips the comparison and overwrites. The desk then saves with the time it read, which
      // changes that time, so the phone's second save with the old one gets false. '-infinity'
      // means that no plan was seen, which is wrong too once one exists.
      await save(kind, 'phone', null)
      const { at } = await stored()
      expect(await save(kind, 'desk', at)).toBe(true)
      expect(await save(kind, 'phone again', at)).toBe(false)
      expect(await save(kind, 'first one', '-infinity')).toBe(false)
      expect((await stored()).plan).toEqual(['desk'])
    }
  })

  test('can set their daily calories, within limits', async () => {
    const save = (targets: string | null, who = me) =>
      ask(who, 'save_own_day_targets($1::text::jsonb)', targets)
    const stored = async () => (await db.sql`select day_targets from nutrition_plans`)[0]!.day_targets
    expect(await save('{"training": 2400, "rest": 2100}')).toBe(true)
    expect(await stored()).toEqual({ training: 2400, rest: 2100 })
    // One case for each rule: an unknown key, a number too high, a number as text, a negative one,
    // and two values that aren't objects.
    for (const wrong of ['{"extra": 1}', '{"rest": 25000}', '{"rest": "2100"}', '{"rest": -1}', '[]', '5']) {
      await expect(save(wrong)).rejects.toThrow('יעדים לא תקינים')
    }
    // Targets are stored before each case, so the null afterwards shows that the call really
    // cleared them.
    for (const nothing of [null, 'null', '{}']) {
      await save('{"rest": 2100}')
      await save(nothing)
      expect(await stored()).toBeNull()
    }
    await expect(save(null, trainee)).rejects.toThrow('הגישה אינה בתוקף')

    // Saves the menu and the targets in one call, which stores both or neither. Invalid targets
    // raise an error and an outdated plan gives false; after both, the query finds neither the new
    // menu nor any targets.
    const withMenu = (targets: string, seen: string | null = null) =>
      ask(me, `save_own_plan('nutrition', '[1]', $1, null, $2::text::jsonb)`, seen, targets)
    await expect(withMenu('{"rest": -1}')).rejects.toThrow('יעדים לא תקינים')
    expect(await withMenu('{"rest": 2100}', '-infinity')).toBe(false)
    expect(
      await db.sql`select from nutrition_plans where plan = '[1]' or day_targets is not null`,
    ).toHaveLength(0)
    expect(await withMenu('{"rest": 2100}')).toBe(true)
    expect(await stored()).toEqual({ rest: 2100 })
  })

  test('signs the terms again when they change', async () => {
    // The version is trimmed before it is stored, and a blank one is refused. A coach has no row
    // as a trainee, so there is nothing to sign for.
    await ask(me, "sign_waiver(' v4 ')")
    expect((await row(me))!.waiver_version).toBe('v4')
    await expect(ask(me, "sign_waiver(' ')")).rejects.toThrow('חסרה גרסת נוסח')
    await expect(ask(coach, "sign_waiver('v4')")).rejects.toThrow('לא נמצאה רשומת מתאמן')
  })

  test('sees the coaches whom the owner recommends, and only the details meant for trainees', async () => {
    await db.sql`update coaches set recommended_rank = 2, recommended_note = 'כוח' where email = ${coach}`
    await db.sql`update coaches set recommended_rank = 1 where email = ${otherCoach}`
    // Whole rows are compared, so an additional column of the coaches table would fail the test.
    // The order follows the rank, not the order of the updates.
    expect(await db.as(me, (sql) => sql`select * from recommended_coaches()`)).toEqual([
      { name: 'מיכל אברהם', email: otherCoach, phone: null, note: null, rank: 1 },
      { name: 'רון לוי', email: coach, phone: null, note: 'כוח', rank: 2 },
    ])
  })
})

test('who has no coach, or whose coaching is over, can ask for a track, and leaves the coach once it is approved', async () => {
  const email = 'over@example.test'
  const join = () => ask(email, "request_freelancer('תמר', $1, '0525550017', null, 'v4', 'm1')", email)
  const state = async () => {
    const [row] = await db.sql`
      select freelancer_status, client_type, coach_email, private.is_open_request(c) as is_stranger from clients c where email = ${email}`
    return Object.values(row!)
  }
  // The coaching runs for many years, so the first attempt is refused. The end is then moved to
  // three days ago to open the way.
  const runs = { coaching_start: '2026-01-01', coaching_end: '2099-01-01', plan_type: 'ליווי חודשי' }
  await db.sql`insert into clients ${db.sql({ email, name: 'תמר', coach_email: coach, ...runs })}`
  await expect(join()).rejects.toThrow('כשאין ליווי פעיל')
  await db.sql`update clients set coaching_end = ${day(-3)} where email = ${email}`
  await request({ email }) // as a guest, which anybody could be
  expect(await state()).toEqual([null, 'coaching', coach, false])
  // Asking alone doesn't take the person from the coach: the row waits but stays with them until
  // the owner approves.
  await join()
  expect(await state()).toEqual(['pending', 'coaching', coach, false])
  expect(await ask(email, 'is_trainee()')).toBe(true)

  await db.sql`update clients set coaching_end = '2099-01-01' where email = ${email}` // the coach was faster
  // The approval checks the coaching again, as it may have been extended since the request.
  // Otherwise the coach would lose a trainee who is in a running period.
  await expect(ask(owner, 'approve_freelancer($1)', email)).rejects.toThrow('בליווי של מאמן')
  await db.sql`update clients set coaching_end = ${day(-3)} where email = ${email}`
  await ask(owner, `approve_freelancer('${email}', null, false, 'm1')`)
  expect(await state()).toEqual(['active', 'freelancer', owner, false])
  // The coach who is left gets a notification with the reason, and the database remembers them as
  // a former coach of this trainee.
  const told =
    await db.sql`select client_name, data from coach_notifications where coach_email = ${coach} and client_email = ${email}`
  expect(told).toEqual([{ client_name: 'תמר', data: { kind: 'left_for_track' } }])
  expect(await db.sql`select coach_email from private.former_coaches where client_email = ${email}`).toEqual([
    { coach_email: coach },
  ])

  // Whose coach was removed has none, and stays a trainee with all data while the request waits.
  await db.sql`delete from clients where email = ${email}`
  await db.sql`insert into clients ${db.sql({ email, name: 'תמר', coach_email: otherCoach, ...runs, plan_type: 'ליווי שנתי', coaching_start: day(-40), subscription_price: 500 })}`
  // Counts the payments still asked for periods that start after today. Approval must bring them
  // to zero, or the person would go on owing the coach they left.
  const asked = async () => {
    const [sum] = await db.sql`select count(*) filter (where period_start > current_date)::int as ahead
      from client_payments where client_email = ${email} and not paid and hidden_by is null`
    return sum!.ahead
  }
  expect(await asked()).toBeGreaterThan(8)
  // The removed row is kept so that it can be put back, without its old id, at the end. The
  // coaching dates still run here, but with the coach gone they no longer stand in the way of a
  // request.
  const [removed] = await db.sql`delete from coaches where email = ${otherCoach} returning *`
  await join()
  expect(await state()).toEqual(['pending', 'coaching', otherCoach, false])
  await ask(owner, `approve_freelancer('${email}', null, false, 'm1')`)
  expect([await state(), await asked()]).toEqual([['active', 'freelancer', owner, false], 0])
  const { id: _, ...row } = removed!
  await db.sql`insert into coaches ${db.sql(row)}`
})

test('a self-serve trainee whom the owner takes into coaching still trains here, and nobody else gets the address', async () => {
  const email = 'coached@example.test'
  const getsLinks = async () => (await db.sql`select private.gets_links(${email}) as gets`)[0]!.gets
  await request({ email })
  expect(await getsLinks()).toBe(false) // anybody can ask in their name
  await ask(owner, 'approve_freelancer($1)', email)
  expect(await getsLinks()).toBe(true)
  // Only the type changes, and the person still counts as a trainee. Even after the row is
  // deleted, the server is expected to know the address.
  await db.as(owner, (sql) => sql`update clients set client_type = 'coaching' where email = ${email}`)
  expect(await ask(email, 'is_trainee()')).toBe(true)
  await db.as(owner, (sql) => sql`delete from clients where email = ${email}`)
  expect(await ask('server', 'is_known_address($1)', email)).toBe(true)
})
