/*
 * Follows one place in a class from the cancelled booking to the push request. The database moves
 * the waiting trainee up when the booking is cancelled, and the next scheduled run claims that
 * move and rings the phone. The second half swaps the two trainees and brings the class close, to
 * check the other wording.
 */
import { afterAll, expect, test } from 'vitest'
import { standIns } from '../../backend/outside/stand-ins.ts'
import { smallWorld } from '../../tests/database.ts'
import { coach, otherTrainee, trainee } from '../../tests/people.ts'
import { testServer } from '../../tests/server.ts'

const db = await smallWorld()
const server = await testServer(db.url)
afterAll(() => server.stop())
const { push } = standIns(server.settings)

/**
 * Calls the function as the scheduler does, with the server's key, and joins status and text so
 * that one comparison covers both.
 */
async function run() {
  const answer = await fetch(`${server.url}/functions/v1/studio-moved-up`, {
    method: 'POST',
    headers: { authorization: `Bearer ${server.settings.serverKey}` },
  })
  return `${answer.status} ${await answer.text()}`
}

test('notifies a trainee who moves up from a waiting list once, with a link to the class', async () => {
  await db.sql`update clients set studio_owner_email = ${coach}, client_type = 'both', sessions_remaining = 5`
  // Only the waiting trainee has a device at first, so "rung 1" can't come from a notice to the
  // one who cancels.
  await db.sql`insert into push_tokens (user_email, onesignal_player_id) values (${otherTrainee}, 'phone')`
  // 16:30 UTC in December is 18:30 in Israel, the time that the notice has to show.
  const [slot] =
    await db.sql`insert into studio_slots (owner_email, slot_start, title) values (${coach}, '2099-12-22T16:30Z', 'יוגה') returning id`
  await db.sql`insert into studio_bookings ${db.sql({ slot_id: slot!.id, owner_email: coach, client_email: trainee })}`
  await db.sql`insert into studio_waitlist ${db.sql({ slot_id: slot!.id, owner_email: coach, client_email: otherTrainee })}`
  expect(await run()).toBe('200 ok — nobody moved up')

  await server
    .as(trainee)
    .from('studio_bookings')
    .update({ status: 'cancelled' })
    .eq('client_email', trainee)
    .returning()
  // Two runs at once must not both claim the move. Either may win, so the answers are sorted
  // before they are compared.
  const answers = await Promise.all([run(), run()])
  expect(answers.sort()).toEqual(['200 ok — moved up 1, rung 1', '200 ok — nobody moved up'])
  expect(push.sent.map(({ body }) => body)).toEqual([
    expect.objectContaining({
      include_subscription_ids: ['phone'],
      contents: expect.objectContaining({ he: expect.stringMatching(/^יוגה · .*22\.12.*18:30\. .*לבטל/) }),
      web_url: `${server.settings.siteUrl}/dashboard/?go=studio`,
    }),
  ])

  // Within a day of the class, the notice says that cancelling stays free.
  await db.sql`update studio_slots set slot_start = now() + interval '3 hours'`
  // The roles are swapped: the trainee who cancelled now waits for the place of the one who moved
  // up.
  await db.sql`insert into studio_waitlist ${db.sql({ slot_id: slot!.id, owner_email: coach, client_email: trainee })}`
  await db.sql`update studio_bookings set status = 'cancelled'`
  await db.sql`insert into push_tokens (user_email, onesignal_player_id) values (${trainee}, 'tablet')`
  expect(await run()).toBe('200 ok — moved up 1, rung 1')
  // The first notice is still in the list, so the last one is checked.
  expect(push.sent.at(-1)!.body).toMatchObject({
    contents: { he: expect.stringContaining('לבטל באפליקציה עד תחילת השיעור') },
  })
})
