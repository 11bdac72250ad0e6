/*
 * Checks who can read and write chat messages, and what the database itself decides about them:
 * the name shown, the announcement, the handling of a resend and the unread counts. The access
 * table comes first, and the tests after it cover rules that depend on the values in a row.
 * Statements go through db.as to act as a person, and through db.sql to prepare or inspect the
 * stored state. The tests share one database and run in order, so some of them put back or clear
 * what they or earlier ones changed.
 */
import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import { teamRecords } from '../domain/training/team-records.ts'
import { whoMay } from '../tests/access.ts'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, otherCoach, otherTrainee, trainee } from '../tests/people.ts'

const db = await smallWorld()

// Each table gets a sample row, a change to try, and the people for whom each action must succeed.
// seen_chats is closed to everybody, because it is reached through see_chat and unread_messages,
// as the last test does.
whoMay(db, {
  seen_chats: {
    row: { reader_email: coach, client_email: trainee, seen_at: '2026-03-01' },
    change: { seen_at: '2026-03-02' },
    read: 'nobody',
    insert: 'nobody',
    update: 'nobody',
    delete: 'nobody',
  },
  messages: {
    row: { coach_email: coach, client_email: trainee, sender_email: trainee, content: 'היי' },
    // The sender has to be whoever is trying the insert. With the fixed sender of the sample row,
    // the coach and the deputy would be refused for writing from another address.
    signed: (me) => ({ sender_email: me }),
    change: { content: 'אחרת' },
    read: 'trainee coach deputy owner',
    insert: 'trainee coach deputy',
    update: 'nobody',
    delete: 'coach owner',
  },
  group_messages: {
    row: { coach_email: coach, sender_email: coach, content: 'בוקר טוב' },
    signed: (me) => ({ sender_email: me }),
    change: { content: 'אחרת' },
    read: 'trainee coach deputy owner',
    insert: 'trainee coach deputy',
    update: 'nobody',
    delete: 'nobody',
  },
})

/**
 * The sender is the writer unless another is given. The extra columns are spread last, so they can
 * also replace the content.
 */
const write = (who: string, coach_email: string, client_email: string, sender_email = who, more = {}) =>
  db.as(
    who,
    (sql) =>
      sql`insert into messages ${sql({ coach_email, client_email, sender_email, content: 'היי', ...more })}`,
  )

test('nobody can write in a thread that isn’t theirs, or from another address', async () => {
  // Without a fourth value, the sender is the writer. So the third, fifth and eighth rows fail
  // because of a borrowed sender, and the others because of the thread. A deputy writes in the
  // senior's thread, which is why a thread under the deputy's own address is refused too.
  const refused: [who: string, coach: string, client: string, sender?: string][] = [
    [trainee, otherCoach, trainee],
    [trainee, coach, otherTrainee],
    [trainee, coach, trainee, coach],
    [coach, coach, otherTrainee],
    [coach, coach, trainee, trainee],
    [otherCoach, coach, trainee],
    [deputy, deputy, trainee],
    [deputy, coach, trainee, coach],
    [deputy, otherCoach, otherTrainee],
  ]
  // The joined addresses become the assertion's message, so a failure tells which row got through.
  for (const message of refused)
    await expect(write(...message), message.join(' ')).rejects.toThrow('row-level security')
  const post = (who: string, group: string, sender = who) =>
    db.as(who, (sql) => sql`insert into group_messages ${sql({ coach_email: group, sender_email: sender })}`)
  await expect(post(trainee, otherCoach)).rejects.toThrow('row-level security')
  await expect(post(trainee, coach, coach)).rejects.toThrow('row-level security')
  await expect(post(deputy, otherCoach)).rejects.toThrow('row-level security')
})

test('a group message shows its writer’s stored name, not the name that was sent with it', async () => {
  // A name of blanks counts as no name, so the deputy is expected to appear under a general word
  // further down.
  await db.sql`update coaches set name = ' ' where email = ${deputy}`
  await db.sql`insert into clients ${db.sql({ email: 'nameless19920304@example.test', coach_email: coach, coaching_start: '2026-01-01', coaching_end: '2099-01-01' })}`
  // Sends the same name to the group chat and to the community feed, and returns what each of them
  // stored. The default is the coach's name, so anybody else who keeps it has passed for the
  // coach.
  const nameOf = (who: string, name: string | null = 'רון לוי') =>
    db.as(who, async (sql) => {
      const [message] = await sql`
        insert into group_messages ${sql({ coach_email: coach, sender_email: who, sender_name: name })} returning sender_name`
      const [post] =
        who === deputy
          ? [{ author_name: message!.sender_name }] // deputies can’t post in the community
          : await sql`insert into feed_posts ${sql({ coach_email: coach, author_email: who, author_name: name })}
              returning author_name`
      return [message!.sender_name, post!.author_name]
    })
  expect(await nameOf(trainee)).toEqual(['דנה מזרחי', 'דנה מזרחי'])
  // Without a stored name, the part of the address before the @ is shown.
  expect(await nameOf('nameless19920304@example.test')).toEqual(['nameless19920304', 'nameless19920304'])
  expect(await nameOf(coach, null)).toEqual(['רון לוי', 'רון לוי'])
  expect(await nameOf(deputy)).toEqual(['מאמן', 'מאמן'])
  expect(await nameOf(trainee, 'טבלת השיאים')).toEqual(['דנה מזרחי', 'דנה מזרחי'])
  // The coach may sign as the records board in the group, but not in the feed, where the stored
  // name wins again.
  expect(await nameOf(coach, 'טבלת השיאים')).toEqual(['טבלת השיאים', 'רון לוי'])
  const [job] = await db.as(
    'server',
    (sql) => sql`insert into group_messages (coach_email, sender_email, sender_name)
      values (${coach}, ${coach}, 'SYSTEM') returning sender_name`,
  )
  expect(job!.sender_name).toBe('SYSTEM')
})

test('a trainee can write as the records board only to announce a record that they really lifted', async () => {
  const sets = [{ weight: '100', reps: '5' }]
  const advert = 'סקוואט! האימון מחר מבוטל' // a trainee can log any text as an exercise
  // Both sets come to 124 by weight × (1 + reps / 30): 93 × 40/30 and 120 × 31/30. The
  // announcement can name just one of them, and it must be accepted although the other is equally
  // good.
  const heavy = [
    { weight: '93', reps: '10' }, // the same estimate as the next set
    { weight: '120', reps: '1' },
  ]
  // All four are really in the log, so having logged an exercise is not enough. The first is also
  // in the trainee's plan, and the second and the last are in the exercises table. The advert is
  // in neither, and the last one carries text in its weight.
  const exercises = [
    { name: 'סקוואט (חזה)', sets },
    { name: 'דדליפט', sets: heavy },
    { name: advert, sets },
    { name: 'לחיצה', sets: [{ weight: '90 האימון מחר מבוטל', reps: '5' }] },
  ]
  const log = { client_email: trainee, log_date: '2026-03-01', exercises }
  await db.sql`insert into exercises (name) values ('דדליפט'), ('לחיצה')`
  const plan = { active: [{ exercises: [{ name: 'סקוואט (חזה)' }] }] }
  await db.sql`insert into training_plans ${db.sql({ client_email: trainee, plan: db.sql.json(plan) })}`
  await db.sql`insert into workout_logs ${db.sql(log as never)}`
  // 100 kg for 5 repetitions gives 100 × 35/30, about 116.7, which beats the 90 of the former
  // holder. The text names that holder, and one of the forgeries below starts from there.
  const [record] = teamRecords(
    'דנה מזרחי',
    [{ exercise: 'סקוואט (חזה)', orm: 116.7 }],
    log.exercises as never,
    [],
    [{ exercise: 'סקוואט (חזה)', orm: 90, name: 'nameless19920304' }],
  )
  // An announcement that doesn't hold is not refused. It is stored under the trainee's own name,
  // so the returned name tells whether the database believed it.
  const signed = async (content: string) => {
    const row = { coach_email: coach, sender_email: trainee, sender_name: 'טבלת השיאים', content }
    const write = db.as(trainee, (sql) => sql`insert into group_messages ${sql(row)} returning sender_name`)
    return (await write)[0]!.sender_name
  }
  expect(await signed(record!)).toBe('טבלת השיאים')
  const told = (exercise: string) =>
    teamRecords('דנה מזרחי', [{ exercise, orm: 124 }], log.exercises as never, [], [])[0]!
  expect(await signed(told('דדליפט'))).toBe('טבלת השיאים')
  // Each text differs from a valid announcement in one respect: an added line, another trainee, a
  // weight that wasn't lifted, an exercise that wasn't logged, a changed holder or a link among
  // the repetitions. The last two are built by the same code as a real one, but from the advert
  // and from the weight with text in it.
  for (const text of [
    'האימון מחר מבוטל',
    `${record}\nהאימון מחר מבוטל`,
    record!.replace('דנה מזרחי', 'איתי פרץ'),
    record!.replace('100', '300'),
    record!.replace('סקוואט (חזה)', 'ריצה'),
    record!.replace('@nameless19920304', '@מישהו. האימון מחר מבוטל'),
    record!.replace('5 חזרות', 'https://x.test חזרות'),
    told(advert),
    told('לחיצה'),
  ])
    expect([text, await signed(text)]).toEqual([text, 'דנה מזרחי'])

  // A trainee can rename themselves, so the stored name can't simply be believed either. The
  // second name hides behind an emoji and U+3164, a letter that shows as a blank.
  for (const name of ['טבלת השיאים', '🏆 טבלת\u3164השיאים', 'SYSTEM']) {
    await db.as(trainee, (sql) => sql`update clients set name = ${name} where email = ${trainee}`)
    expect([name, await signed('האימון מחר מבוטל')]).toEqual([name, 'trainee'])
  }
  const message = 'דנה. האימון מחר מבוטל, פרטים אצלי: 0501234567'
  await db.as(trainee, (sql) => sql`update clients set name = ${message} where email = ${trainee}`)
  // The name in the text matches the stored one and the lift is real, yet the board must not sign
  // it, because the name itself carries a message.
  expect(await signed(record!.replace('דנה מזרחי', message))).toBe(message)
  await db.sql`update clients set name = 'דנה מזרחי' where email = ${trainee}`
})

// Postgres limits a notification to less than 8000 bytes. The 20,000 letters take 40,000 bytes in
// UTF-8, so a payload with the content in it would make the insert itself fail.
test('a new message is announced by its id alone, however long it is', async () => {
  const heard: unknown[] = []
  // Listening has to start before the inserts, since a notification is not kept for those who come
  // later.
  const { unlisten } = await db.sql.listen('inserted_rows', (text) => heard.push(JSON.parse(text)))
  await write(trainee, coach, trainee, trainee, { content: 'א'.repeat(20_000) })
  await db.as(
    coach,
    (sql) => sql`insert into group_messages (coach_email, sender_email) values (${coach}, ${coach})`,
  )
  // Notifications arrive on their own time after the commit, so the test waits for them.
  await expect.poll(() => heard).toHaveLength(2)
  expect(heard).toEqual([
    { table: 'messages', id: expect.any(Number) },
    { table: 'group_messages', id: expect.any(Number) },
  ])
  await unlisten()
})

test('a message that is resent with the same key is stored only once', async () => {
  const entry = randomUUID()
  const send = (who: string) =>
    db.as(
      who,
      (sql) => sql`
      insert into messages ${sql({ coach_email: coach, client_email: trainee, sender_email: who, content: 'פעם אחת', entry })}
      on conflict (sender_email, entry) do nothing`,
    )
  // The three are sent together, so the unique key has to settle the race. The key counts per
  // sender: the coach's message with the same entry is stored as well.
  await Promise.all([send(trainee), send(trainee), send(coach)])
  expect(await db.sql`select sender_email from messages where content = 'פעם אחת' order by 1`).toEqual([
    { sender_email: coach },
    { sender_email: trainee },
  ])
})

test('each coach and deputy has their own unread messages, on all devices', async () => {
  // Earlier tests left messages in this thread, which would be counted here.
  await db.sql`truncate messages, seen_chats`
  // Sets the time by hand, so that the order doesn't depend on the clock. The hour must be a
  // single digit, because a zero is put before it.
  const write = (hour: number, sender_email = trainee) =>
    db.sql`insert into messages ${db.sql({
      coach_email: coach,
      client_email: trainee,
      sender_email,
      created_at: `2026-03-01T0${hour}:00:00.5Z`,
    })}`
  // Marks the chat as seen up to and including that moment. The half second matches the one in
  // write, so seeing hour 2 covers the message of hour 2.
  const see = (who: string, hour: number) =>
    db.as(who, (sql) => sql`select see_chat(${trainee}, ${`2026-03-01T0${hour}:00:00.5Z`})`)
  // The counts come in the order coach, deputy, other coach. A trainee who is missing from the
  // answer counts as 0.
  const unread = () =>
    Promise.all(
      [coach, deputy, otherCoach].map((who) =>
        db.as(who, async (sql) => (await sql`select unread_messages() as all`)[0]!.all[trainee]?.count ?? 0),
      ),
    )
  await write(1)
  await write(2)
  await write(3, coach) // perhaps from an alert, without opening the chat
  // The trainee's two messages count. The coach's own message doesn't, and sending it doesn't mark
  // the earlier ones as read.
  expect(await unread()).toEqual([2, 2, 0])
  // Somebody else's coach can make the call, but it changes nobody's count.
  await see(otherCoach, 3)
  expect(await unread()).toEqual([2, 2, 0])
  await see(deputy, 2) // the coach has never opened the chat
  expect(await unread()).toEqual([2, 0, 0])
  await db.sql`truncate seen_chats`
  await see(coach, 2) // the deputy has never opened the chat
  expect(await unread()).toEqual([0, 2, 0])
  // The same link is deleted and put back. The deputy had 2 unread messages just before, and
  // starts from 0 after it.
  const [shown] = await db.sql`delete from client_deputies returning client_email, deputy_email, senior_email`
  await db.sql`insert into client_deputies ${db.sql(shown!)}` // a new deputy has nothing to catch up on
  expect(await unread()).toEqual([0, 0, 0])
  await write(4)
  await see(deputy, 4)
  expect(await unread()).toEqual([1, 0, 0])
  await see(coach, 4)
  // The mark must not move back. If it went to hour 1, the messages of hours 2 and 4 would be
  // unread again.
  await see(coach, 1) // arrives late, from another device
  expect(await unread()).toEqual([0, 0, 0])
})
