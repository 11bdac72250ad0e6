/** Adds people who train without a coach: Alon builds his plans with AI credits, and Lital waits for approval. */
import type { ISql as Sql } from 'postgres'
import type { Settings } from '../backend/settings.ts'
import { selfServeTermsVersion } from '../domain/self-serve.ts'
import { hoursAgo } from './days.ts'
import { signIn } from './rows.ts'
import { address } from './trainees.ts'

export const alon = address('alon')

export async function selfServe(sql: Sql, { adminEmail }: Settings) {
  const terms = selfServeTermsVersion('m3')
  await sql`select request_freelancer('אלון ברגר', ${alon}, '052-5550261', 'natural', ${terms}, 'm3')`
  await sql`select request_freelancer('ליטל סויסה', ${address('lital')}, '054-5550262', 'natural', ${terms}, 'm3')`
  await signIn(sql, adminEmail)
  await sql`select approve_freelancer(${alon})`
  await signIn(sql, '')
  await sql`update clients set last_seen = ${hoursAgo(16)}, gender = 'male', age = 31, height = 179,
      current_weight = 81, goal = 'mass' where email = ${alon}`
}
