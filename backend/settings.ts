/**
 * Reads all settings of the server from the environment, once. Secrets that are not set are generated for this
 * installation and stored in the data folder, in a file that only the server's own user can read.
 */
import { createHmac, randomBytes } from 'node:crypto'
import { existsSync, linkSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'

export interface Settings {
  port: number
  /** The network address to listen on. Unset: all addresses of this machine. */
  host?: string
  dataDir: string
  /** The PostgreSQL server to use. Empty: a private one in the data folder. */
  databaseUrl: string
  /** The public address of this installation, without a trailing slash. */
  siteUrl: string
  /** Origins besides `siteUrl` that one-time links may redirect to. */
  returnOrigins: string[]
  /** The email address that the platform owner signs in with. */
  adminEmail: string
  /** The phone number for help requests, in international digits. Empty: pages show no link to it. */
  supportPhone: string
  /** The address of the help page. Empty: pages show no link to it. */
  supportPage: string
  /** The address of the product's own site. Empty: pages show no link to it. */
  homePage: string
  /** More links on the public pages, by their names in the HTML, such as `{{shopPage}}`. Empty: pages omit the link. */
  links: Readonly<Record<string, string>>
  /** The platform's social media handle on story pictures, with its "@". Empty: pictures and their texts omit it. */
  zvTag: string
  /** The email address of the coach who receives leads from the public site. Empty: no leads are accepted. */
  brandCoach: string
  /** Recipient and sender of the mail about each questionnaire from the public site. */
  intake: { to: string; from: string }
  /** Identifies the client application. Public: it grants no access by itself. */
  publishableKey: string
  /** Bypasses all row rules. An empty key matches nothing. */
  serverKey: string
  /** The header in which the proxy passes on a visitor's IP address. Empty: visitors are not rate-limited. */
  visitorHeader: string
  /** Signs sign-in tokens and file links. */
  tokenSecret: string
  /** The storage quota of one account, in bytes. */
  storagePerAccount: number
  /** Whether this is a trial copy: local stand-ins replace outside services, and mail is printed. */
  development: boolean
  outside: OutsideSettings
  shop: ShopSettings
}

/** The shop's accounts on the chat platform. User names have no "@", and each setting may be empty. */
interface ShopSettings {
  /** The user name of the bot that order buttons open. Empty: the shop shows no order buttons. */
  bot: string
  /** The id of the chat that is notified of new orders. */
  ownerChat: string
  /** The user name that the bot gives buyers for questions. Empty: it gives none. */
  contact: string
}

/** Outside services. A service without a key is never called. */
interface OutsideSettings {
  aiUrl: string
  aiKey: string
  pushUrl: string
  pushKey: string
  pushAppId: string
  /** Signs web push notifications: the private key of a P-256 pair, 32 bytes. */
  webPushKey: string
  mailUrl: string
  mailKey: string
  mailFrom: string
  formMailUrl: string
  formMailKey: string
  botUrl: string
  /** The open-data service needs no key. Leaving its address empty keeps a trial copy from calling it. */
  openDataUrl: string
  botToken: string
  /** The secret that the chat platform sends with each call of the shop's webhook. An unset secret matches nothing. */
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
      // The last one is the mail service's test sender: it delivers only to the owner of the API key.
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
      webPushKey: env.WEB_PUSH_KEY || deriveSecret(secret('TOKEN_SECRET'), 'web push'),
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

/** Reads secrets from the environment, else from `secrets.json` in the data folder. Creates that file if needed. */
function secretsOf(dataDir: string, env: NodeJS.ProcessEnv): (name: string) => string {
  if (secrets.every((name) => env[name])) return (name) => env[name]!
  const file = join(dataDir, 'secrets.json')
  if (!existsSync(file)) makeSecrets(file)
  const kept: Record<string, string> = JSON.parse(readFileSync(file, 'utf8'))
  return (name) => env[name] || kept[name]!
}

/** Derives a secret from another one, so that operators have one setting less. */
const deriveSecret = (secret: string, purpose: string) =>
  createHmac('sha256', secret).update(purpose).digest('base64url')

/** Servers that start at the same time must share their secrets: the first to link its draft to `file` wins. */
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
