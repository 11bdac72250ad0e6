/**
 * Fills an empty database with the living example: a senior coach on an ordinary Tuesday, with a deputy, trainees, and
 * what they all logged. Each feature adds a chapter.
 */
import { randomBytes } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Sql, TransactionSql } from 'postgres'
import { createAccount } from '../backend/identity/accounts.ts'
import type { Settings } from '../backend/settings.ts'
import { alerts } from './alerts.ts'
import { automaticReply } from './automatic-reply.ts'
import { weighIns } from './bodies.ts'
import { bodyPhotos } from './body-photos.ts'
import { cardTools } from './card-tools.ts'
import { chats } from './chats.ts'
import { checkins } from './checkins.ts'
import { amit, coaches, galit, noa, roni, sagi, yael } from './coaches.ts'
import { community } from './community.ts'
import { credits } from './credits.ts'
import { declarations } from './declarations.ts'
import { deputies } from './deputies.ts'
import { exercises } from './exercises.ts'
import { libraries } from './libraries.ts'
import { measurements } from './measurements.ts'
import { meetings } from './meetings.ts'
import { messagesToAll } from './messages-to-all.ts'
import { money } from './money.ts'
import { nutrition } from './nutrition.ts'
import { platform } from './platform.ts'
import { proposals } from './proposals.ts'
import { questionnaires } from './questionnaires.ts'
import { reports } from './reports.ts'
import { sales } from './sales.ts'
import { alon, selfServe } from './self-serve.ts'
import { shop } from './shop.ts'
import { steps } from './steps.ts'
import { studio } from './studio.ts'
import { trainees } from './trainees.ts'
import { training } from './training.ts'
import { workouts } from './workouts.ts'

export interface ExampleAccount {
  role: string
  email: string
  password: string
}

/** The chapters run in this order, because each needs rows of those before it. */
const chapters: ((sql: TransactionSql, settings: Settings) => Promise<void>)[] = [
  coaches,
  trainees,
  training,
  libraries,
  exercises,
  deputies,
  money,
  sales,
  measurements,
  weighIns,
  workouts,
  nutrition,
  proposals,
  steps,
  checkins,
  meetings,
  studio,
  credits,
  selfServe,
  platform,
  chats,
  community,
  messagesToAll,
  reports,
  cardTools,
  declarations,
  bodyPhotos,
  alerts,
  questionnaires,
  automaticReply,
  shop,
]

export async function isEmpty(sql: Sql): Promise<boolean> {
  const [row] = await sql`select exists (select from coaches) or exists (select from clients)
    or exists (select from identity.accounts) as used`
  return !row?.used
}

/**
 * Fills the tables, creates an account for each kind of person, and writes their passwords to a file that only the
 * operator can read. Runs in one transaction, because a half-filled database would never be filled again.
 */
export async function fillExample(sql: Sql, settings: Settings): Promise<ExampleAccount[]> {
  const accounts = exampleAccounts(settings)
  await sql.begin(async (tx) => {
    await tx`update private.settings set admin_email = ${settings.adminEmail}`
    await tellChapters(tx, settings)
    await Promise.all(accounts.map(({ email, password }) => createAccount(tx, email, password, email)))
  })
  mkdirSync(settings.dataDir, { recursive: true })
  writeFileSync(accountsFile(settings), `${JSON.stringify(accounts, null, 2)}\n`, {
    mode: 0o600,
  })
  return accounts
}

export const accountsFile = ({ dataDir }: Settings): string => join(dataDir, 'accounts.json')

/** Returns the accounts created here. Empty if this folder has no example. */
export function exampleAccountsIn(settings: Settings): ExampleAccount[] {
  const file = accountsFile(settings)
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : []
}

async function tellChapters(sql: TransactionSql, settings: Settings) {
  for (const chapter of chapters) await chapter(sql, settings)
}

function exampleAccounts({ adminEmail }: Settings): ExampleAccount[] {
  const account = (role: string, email: string) => ({
    role,
    email,
    password: randomBytes(6).toString('base64url'),
  })
  return [
    account('owner', adminEmail),
    account('senior', roni),
    account('studio-owner', galit),
    account('regular', amit),
    account('deputy', yael),
    account('pending', noa),
    account('trainee', 'uri@example.test'),
    account('on-cycle', 'ido@example.test'),
    account('deload', 'rotem@example.test'),
    account('tired', 'adi@example.test'),
    account('peak-week', 'hila@example.test'),
    account('branded', 'ronit@example.test'),
    account('frozen', 'maya@example.test'),
    account('ended', 'yuval@example.test'),
    account('coach-pending', 'yarden@example.test'),
    account('coach-trainee', sagi),
    account('self-serve', alon),
  ]
}
