/**
 * Every setting of the server, read once from the environment. What must be secret and was not given
 * is made for this installation and kept in the data folder, readable by its owner only.
 */
import { createHmac, randomBytes } from 'node:crypto'
import { existsSync, linkSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'

export interface Settings {
  port: number
  /** The address of this machine to listen on. Without one: all of them. */
  host?: string
  dataDir: string
  /** Own PostgreSQL server; empty: a private one in the data folder. */
  databaseUrl: string
  /** Where people reach this installation, without a slash at the end. */
  siteUrl: string
  /** More origins that one-time links may return to. */
  returnOrigins: string[]
  /** The platform owner's sign-in address. */
  adminEmail: string
  /** Where people write for help: a phone number in international digits. Empty: no such link is offered. */
  supportPhone: string
  /** Where people read how to get help. Empty: no such link. */
  supportPage: string
  /** The product's own site. Empty: no page links to it. */
  homePage: string
  /** Other ways out of the public pages, by the names that their texts give them. An empty one has no link. */
  links: Readonly<Record<string, string>>
  /** The maker's handle on story pictures, with its "@". Empty: pictures and their texts do without. */
  zvTag: string
  /** The coach who gets the leads of the public site. Empty: none are taken. */
  brandCoach: string
  /** Who is told of each questionnaire from the public site, and the sender whom he reads. */
  intake: { to: string; from: string }
  /** Public: names the client application, opens nothing by itself. */
  publishableKey: string
  /** Past all row rules. Empty admits nobody. */
  serverKey: string
  /** The header in which the proxy passes on a visitor's network address. Empty: visitors have no limits. */
  visitorHeader: string
  /** Signs sign-in tokens and file links. */
  tokenSecret: string
  /** How many bytes the files of one account may take. */
  storagePerAccount: number
  /** A copy for trying things out: outside services are played by local stand-ins, and mail is printed. */
  development: boolean
  outside: OutsideSettings
  shop: ShopSettings
}

/** Names of the chat platform, without their "@"; each may be empty. */
interface ShopSettings {
  /** The bot's user name, which order buttons open. Empty: the shop shows none. */
  bot: string
  /** The number of the chat that hears of new orders. */
  ownerChat: string
  /** Whom buyers ask. Empty: the bot names nobody. */
  contact: string
}

/** Outside services. Without its key no request to a service leaves the machine. */
interface OutsideSettings {
  aiUrl: string
  aiKey: string
  pushUrl: string
  pushKey: string
  pushAppId: string
  /** Signs notices for browsers: 32 bytes, as the private half of a P-256 pair. */
  webPushKey: string
  mailUrl: string
  mailKey: string
  mailFrom: string
  formMailUrl: string
  formMailKey: string
  botUrl: string
  /** It needs no key, so this says whether a trial's questions leave the machine. */
  openDataUrl: string
  botToken: string
  /** What the chat platform shows at each call of the shop's webhook. Empty admits nobody. */
  botSecret: string
}

export function readSettings(env: NodeJS.ProcessEnv = process.env): Settings {
  const dataDir = resolve(env.DATA_DIR || '.data')
  const port = Number(env.PORT || 3000)
  const development = env.NODE_ENV !== 'production'
  const secret = secretsOf(dataDir, env)
  const address = (name: string, example = '') =>
    (env[name] || (development ? example : '')).trim().toLowerCase()
  const adminEmail = address('ADMIN_EMAIL', 'owner@example.test')
  return {
    port,
    host: env.HOST || undefined,
    dataDir,
    databaseUrl: env.DATABASE_URL || '',
    siteUrl: (env.SITE_URL || `http://localhost:${port}`).replace(/\/+$/, ''),
    returnOrigins: (env.RETURN_ORIGINS || '')
      .split(',')
      .map((origin) => origin.trim())
      .filter(Boolean),
    adminEmail,
    supportPhone: (env.SUPPORT_PHONE || (development ? '972525550100' : '')).replace(/\D/g, ''),
    supportPage: env.SUPPORT_PAGE || '',
    homePage: env.HOME_PAGE || '',
    links: {
      intakePage: env.INTAKE_PAGE || '',
      webinarPage: env.WEBINAR_PAGE || '',
      shopPage: env.SHOP_PAGE || '',
      socialPage: env.SOCIAL_PAGE || '',
      contactMail: env.CONTACT_MAIL || '',
      appStorePage: env.APP_STORE_PAGE || '',
      androidApp: env.ANDROID_APP || '',
    },
    zvTag: env.ZV_TAG || '',
    brandCoach: address('BRAND_COACH', 'roni@example.test'),
    intake: {
      to: address('INTAKE_NOTIFY_EMAIL') || adminEmail,
      // The service's own sender, for trying it out, reaches nobody but the holder of its key.
      from: env.INTAKE_MAIL_FROM || env.MAIL_FROM || 'Zorvane <onboarding@resend.dev>',
    },
    publishableKey: secret('PUBLISHABLE_KEY'),
    serverKey: secret('ADMIN_DB_KEY'),
    tokenSecret: secret('TOKEN_SECRET'),
    visitorHeader: (env.VISITOR_HEADER || '').trim(),
    storagePerAccount: (Number(env.STORAGE_PER_ACCOUNT) || 10) * 1024 ** 3,
    development,
    outside: {
      aiUrl: env.ANTHROPIC_URL || 'https://api.anthropic.com',
      aiKey: env.ANTHROPIC_API_KEY || '',
      pushUrl: env.ONESIGNAL_URL || 'https://api.onesignal.com',
      pushKey: env.ONESIGNAL_REST_KEY || '',
      pushAppId: env.ONESIGNAL_APP_ID || '',
      webPushKey: env.WEB_PUSH_KEY || derived(secret('TOKEN_SECRET'), 'web push'),
      mailUrl: env.RESEND_URL || 'https://api.resend.com',
      mailKey: env.RESEND_API_KEY || '',
      mailFrom: env.MAIL_FROM || '',
      formMailUrl: env.WEB3FORMS_URL || 'https://api.web3forms.com',
      formMailKey: env.WEB3FORMS_KEY || '',
      botUrl: env.TG_URL || 'https://api.telegram.org',
      openDataUrl: env.OPEN_DATA_URL || (development ? '' : 'https://data.gov.il'),
      botToken: env.TG_BOT_TOKEN || '',
      botSecret: env.TG_WEBHOOK_SECRET || '',
    },
    shop: {
      bot: userName(env.TG_BOT_NAME),
      ownerChat: (env.TG_OWNER_ID || '').trim(),
      contact: userName(env.TG_CONTACT),
    },
  }
}

const userName = (name = '') => name.trim().replace(/^@/, '')

const secrets = ['PUBLISHABLE_KEY', 'ADMIN_DB_KEY', 'TOKEN_SECRET']

/** From the environment, else from `secrets.json` in the data folder, which is made first. */
function secretsOf(dataDir: string, env: NodeJS.ProcessEnv): (name: string) => string {
  if (secrets.every((name) => env[name])) return (name) => env[name]!
  const file = join(dataDir, 'secrets.json')
  if (!existsSync(file)) makeSecrets(file)
  const kept: Record<string, string> = JSON.parse(readFileSync(file, 'utf8'))
  return (name) => env[name] || kept[name]!
}

/** A secret that follows from another one: whoever has that has this, and so do older installations. */
const derived = (secret: string, purpose: string) =>
  createHmac('sha256', secret).update(purpose).digest('base64url')

/** Servers that start together must end up with the same ones: whose file gets the name first has made them. */
function makeSecrets(file: string) {
  mkdirSync(dirname(file), { recursive: true })
  const draft = `${file}.${process.pid}`
  const made = secrets.map((name) => [name, randomBytes(32).toString('base64url')])
  writeFileSync(draft, `${JSON.stringify(Object.fromEntries(made), null, 2)}\n`, { mode: 0o600 })
  try {
    linkSync(draft, file)
  } catch (error) {
    if ((error as { code?: string }).code !== 'EEXIST') throw error
  } finally {
    rmSync(draft)
  }
}
