import { expect, test } from 'vitest'
import { smallWorld } from '../tests/database.ts'
import { coach, deputy, owner } from '../tests/people.ts'

const db = await smallWorld()

test('who works as what: studio, credits and the reward for who brought him come with it, once', async () => {
  const give = (role: string, shown: string | null, me = owner) =>
    db.as(
      me,
      async (sql) =>
        (await sql`select to_json(set_coach_role(${deputy}, ${role}, ${shown})) as answer`)[0]!.answer,
    )
  await db.sql`update coaches set referral_code = 'COFRIEND' where email = ${coach}`
  await db.sql`update coaches set role = 'pending', referred_by_code = 'COFRIEND' where email = ${deputy}`
  const answers = await Promise.all([give('studio_owner', 'pending'), give('studio_owner', 'pending')])
  expect(answers).toContainEqual({ done: true, role: 'studio_owner', credited: 2500, rewarded: 'רון לוי' })
  expect(answers).toContainEqual({ done: false, role: 'studio_owner', credited: null, rewarded: null })
  expect(await db.sql`select coach_email, balance from coach_tokens order by balance`).toEqual([
    { coach_email: coach, balance: 500 },
    { coach_email: deputy, balance: 2500 },
  ])
  expect(await db.sql`select name from studios where owner_email = ${deputy}`).toEqual([{ name: 'יעל כהן' }])
  expect(await give('regular', 'studio_owner')).toEqual({
    done: true,
    role: 'regular',
    credited: null,
    rewarded: null,
  })
  await expect(give('pending', 'regular')).rejects.toThrow('דרגה לא מוכרת')
  await expect(give('senior', 'regular', deputy)).rejects.toThrow('רק בעל הפלטפורמה')
})
