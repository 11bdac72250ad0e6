import { expect, test } from 'vitest'
import { doubtsAbout } from './doubts.ts'
import { readSettings } from './settings.ts'

const real = {
  NODE_ENV: 'production',
  SITE_URL: 'https://coaching.example/',
  ADMIN_EMAIL: 'Owner@coaching.example',
  RESEND_API_KEY: 'key',
  MAIL_FROM: 'Coaching <hello@coaching.example>',
  ...{ PUBLISHABLE_KEY: 'a', ADMIN_DB_KEY: 'b', TOKEN_SECRET: 'c' },
}

test.each<[string, NodeJS.ProcessEnv, string[]]>([
  ['a whole installation', {}, []],
  ['a copy for trying things out', { NODE_ENV: '', SITE_URL: '', ADMIN_EMAIL: '', MAIL_FROM: '' }, []],
  [
    'nothing set',
    { SITE_URL: '', ADMIN_EMAIL: '', RESEND_API_KEY: '', MAIL_FROM: '' },
    ['SITE_URL', 'ADMIN_EMAIL', 'RESEND_API_KEY', 'MAIL_FROM'],
  ],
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
