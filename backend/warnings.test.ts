/*
 * Checks the startup warnings at two levels. The settings cases pass altered environments through
 * `readSettings` and compare only which settings are named, while the data test takes one database
 * from empty to partly filled and reads the warnings after each step.
 */
import { expect, test } from 'vitest'
import { testDatabase } from '../tests/database.ts'
import { addPeople, coach, otherCoach } from '../tests/people.ts'
import { readSettings } from './settings.ts'
import { coachWarnings, foodWarnings, settingsWarnings } from './warnings.ts'

/**
 * The baseline must produce no warnings itself, because each case overrides a few of these values
 * and expects warnings for those alone.
 */
const real = {
  NODE_ENV: 'production',
  DATABASE_URL: 'postgres://localhost/coaching',
  SITE_URL: 'https://coaching.example/',
  ADMIN_EMAIL: 'Owner@coaching.example',
  RESEND_API_KEY: 'key',
  MAIL_FROM: 'Coaching <hello@coaching.example>',
  VISITOR_HEADER: 'x-real-ip',
  ANTHROPIC_API_KEY: 'key',
  SUPPORT_PHONE: '972525550100',
  ...{ PUBLISHABLE_KEY: 'a', ADMIN_DB_KEY: 'b', TOKEN_SECRET: 'c' },
}

/**
 * In the order in which `settingsWarnings` adds its warnings, since `toEqual` compares the order
 * too.
 */
const wanted = [
  'SITE_URL',
  'DATABASE_URL',
  'ADMIN_EMAIL',
  'RESEND_API_KEY',
  'MAIL_FROM',
  'VISITOR_HEADER',
  'ANTHROPIC_API_KEY',
  'SUPPORT_PHONE',
]

test.each<[string, NodeJS.ProcessEnv, string[]]>([
  ['nothing in a complete installation', {}, []],
  ['nothing in a trial copy', { NODE_ENV: '', SITE_URL: '', ADMIN_EMAIL: '', MAIL_FROM: '' }, []],
  ['every missing setting', Object.fromEntries(wanted.map((name) => [name, ''])), wanted],
  ['a site without https://', { SITE_URL: 'coaching.example' }, ['SITE_URL']],
  ['a site address with a path', { SITE_URL: 'https://coaching.example/login' }, ['SITE_URL']],
  [
    'a name instead of an email address',
    { ADMIN_EMAIL: 'owner', MAIL_FROM: 'Coaching' },
    ['ADMIN_EMAIL', 'MAIL_FROM'],
  ],
  ['a return origin without https://', { RETURN_ORIGINS: 'app://localhost, coaching' }, ['RETURN_ORIGINS']],
])('startup warns the operator about %s', (_case, env, settings) => {
  const warnings = settingsWarnings(readSettings({ ...real, ...env }))
  // This relies on each warning beginning with its setting's name and a space.
  expect(warnings.map((warning) => warning.split(' ')[0])).toEqual(settings)
})

test('startup warns about coaches without a phone number or AI credits, and about missing food values', async () => {
  const db = await testDatabase()
  expect(await foodWarnings(db.sql)).toEqual([expect.stringContaining('no food values')])
  await db.sql`insert into food_reference (name, kcal) values ('אורז', 130)`
  expect(await foodWarnings(db.sql)).toEqual([])
  // Must run before `addPeople`: with a count of 0, `coachWarnings` returns this warning alone.
  expect(await coachWarnings(db.sql)).toEqual([expect.stringContaining('no coach yet')])
  await addPeople(db)
  await db.sql`update coaches set phone = '050' where email = ${coach}`
  await db.sql`insert into coach_tokens (coach_email, balance) values (${otherCoach}, 100)`
  // Each coach now lacks one thing. The colon before the address and the `$` after it ensure that
  // nobody else is listed.
  expect(await coachWarnings(db.sql)).toEqual([
    expect.stringMatching(`phone.*: ${otherCoach}$`),
    expect.stringMatching(`credits.*: ${coach}$`),
  ])
  await db.close()
})
