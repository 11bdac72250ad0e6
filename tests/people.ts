/** The people of the small database that many tests start from. */
import type { Sql } from 'postgres'

/** The platform's owner. */
export const owner = 'owner@example.test'
/** A senior coach who also runs a studio. */
export const coach = 'coach@example.test'
/** The coach's trainee, shared with the deputy and a member of the studio. */
export const trainee = 'trainee@example.test'
/** A senior coach who has nothing to do with the others. */
export const otherCoach = 'other-coach@example.test'
/** That coach's trainee. */
export const otherTrainee = 'other-trainee@example.test'
/** An active deputy of the coach. */
export const deputy = 'deputy@example.test'
/** An active coach in the coach's studio. */
export const studioCoach = 'studio-coach@example.test'

export async function addPeople({ sql }: { sql: Sql }) {
  await sql`update private.settings set admin_email = ${owner}`
  await sql`insert into coaches ${sql([
    { email: coach, name: 'רון לוי', role: 'studio_owner' },
    { email: otherCoach, name: 'מיכל אברהם', role: 'senior' },
    { email: deputy, name: 'יעל כהן', role: 'regular' },
    { email: studioCoach, name: 'עומר דיין', role: 'regular' },
  ])}`
  const period = { coaching_start: '2026-01-01', coaching_end: '2099-12-31', plan_type: 'ליווי חודשי' }
  await sql`insert into clients ${sql([
    {
      email: trainee,
      name: 'דנה מזרחי',
      coach_email: coach,
      studio_owner_email: coach,
      client_type: 'both',
      ...period,
    },
    {
      email: otherTrainee,
      name: 'איתי פרץ',
      coach_email: otherCoach,
      studio_owner_email: null,
      client_type: 'coaching',
      ...period,
    },
  ])}`
  await sql`insert into coach_deputies ${sql({ senior_email: coach, deputy_email: deputy })}`
  await sql`insert into client_deputies ${sql({ client_email: trainee, deputy_email: deputy, senior_email: coach })}`
  await sql`insert into studio_coaches ${sql({ studio_owner_email: coach, coach_email: studioCoach })}`
}

/**
 * Signs a person in on a new device and returns its session id. `lender` is who set the password, if it wasn't the
 * person.
 */
export async function deviceOf({ sql }: { sql: Sql }, email: string, lender: string | null = null) {
  await sql`insert into identity.accounts (email, last_sign_in_at) values (${email}, now()) on conflict do nothing`
  const [session] = await sql`
    insert into identity.sessions (secret_hash, account_id, lender)
    select gen_random_uuid()::text::bytea, id, ${lender} from identity.accounts where email = ${email}
    returning id`
  return session!.id as string
}
