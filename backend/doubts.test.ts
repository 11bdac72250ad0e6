/*
 * Checks the warnings that an operator gets at start. The first test lays a few settings over a
 * complete production environment and compares the names of the settings that are complained
 * about. The second takes one database through a series of states, from empty to two half-equipped
 * coaches, so its steps depend on their order.
 */
import { expect, test } from 'vitest'
import { testDatabase } from '../tests/database.ts'
import { addPeople, coach, otherCoach } from '../tests/people.ts'
import { doubtsAbout, doubtsAboutCoaches, doubtsAboutFoods } from './doubts.ts'
import { readSettings } from './settings.ts'

/**
 * Must raise no doubt itself, because each case spreads its own values over this one. The slash
 * after SITE_URL has to be gone by the time `isSite` sees it, since an origin has none.
 */
const real = {
  NODE_ENV: 'production',
  SITE_URL: 'https://coaching.example/',
  ADMIN_EMAIL: 'Owner@coaching.example',
  RESEND_API_KEY: 'key',
  MAIL_FROM: 'Coaching <hello@coaching.example>',
  VISITOR_HEADER: 'x-real-ip',
  ANTHROPIC_API_KEY: 'key',
  SUPPORT_PHONE: '972525550100',
  ...{ PUBLISHABLE_KEY: 'a', ADMIN_DB_KEY: 'b', TOKEN_SECRET: 'c' },
}

const wanted = [
  'SITE_URL',
  'ADMIN_EMAIL',
  'RESEND_API_KEY',
  'MAIL_FROM',
  'VISITOR_HEADER',
  'ANTHROPIC_API_KEY',
  'SUPPORT_PHONE',
]

test.each<[string, NodeJS.ProcessEnv, string[]]>([
  ['a whole installation', {}, []],
  ['a copy for trying things out', { NODE_ENV: '', SITE_URL: '', ADMIN_EMAIL: '', MAIL_FROM: '' }, []],
  ['nothing set', Object.fromEntries(wanted.map((name) => [name, ''])), wanted],
  ['a site without https://', { SITE_URL: 'coaching.example' }, ['SITE_URL']],
  ['a site with a page', { SITE_URL: 'https://coaching.example/login' }, ['SITE_URL']],
  ['a name for an address', { ADMIN_EMAIL: 'owner', MAIL_FROM: 'Coaching' }, ['ADMIN_EMAIL', 'MAIL_FROM']],
  [
    'a place to return to without https://',
    { RETURN_ORIGINS: 'app://localhost, coaching' },
    ['RETURN_ORIGINS'],
  ],
])('at start the operator hears of %s', (_case, env, settings) => {
  const doubts = doubtsAbout(readSettings({ ...real, ...env }))
  expect(doubts.map((doubt) => doubt.split(' ')[0])).toEqual(settings)
})

test('and which coaches lack what their trainees and the AI need, and that food values are missing', async () => {
  const db = await testDatabase()
  expect(await doubtsAboutFoods(db.sql)).toEqual([expect.stringContaining('no food values')])
  await db.sql`insert into food_reference (name, kcal) values ('אורז', 130)`
  expect(await doubtsAboutFoods(db.sql)).toEqual([])
  expect(await doubtsAboutCoaches(db.sql)).toEqual([expect.stringContaining('no coach yet')])
  await addPeople(db)
  // Each coach gets just one of the two things, so each warning must name the other coach. The
  // colon before the address and the `$` after it rule out a list of both.
  await db.sql`update coaches set phone = '050' where email = ${coach}`
  await db.sql`insert into coach_tokens (coach_email, balance) values (${otherCoach}, 100)`
  expect(await doubtsAboutCoaches(db.sql)).toEqual([
    expect.stringMatching(`phone.*: ${otherCoach}$`),
    expect.stringMatching(`credits.*: ${coach}$`),
  ])
  await db.close()
})
