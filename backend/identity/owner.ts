/** Makes the address in the settings that of the platform's owner. */
import type { Sql } from 'postgres'

/** Returns a message for the operator if the installation has another owner than before, who takes over the work. */
export async function setOwner(sql: Sql, adminEmail: string): Promise<string | null> {
  const [moved] = await sql.begin(async (tx) => {
    await tx`set local statement_timeout = 0` // the former owner may have years of messages
    return tx`select * from private.set_owner(${adminEmail})`
  })
  const { former, trainees, applicants, messages, is_senior } = moved!
  if (!former) return null
  const [known] = await sql`select count(*) from identity.accounts where lender = 'platform'`
  return [
    `${adminEmail} is the platform's owner now. Moved from ${former}: ${trainees} trainees, ${applicants} applicants, ${messages} messages.`,
    ...(is_senior ? [`${former} is a senior coach now.`] : []),
    `Accounts that open with a password from ${former}: ${known!.count}. If somebody else owns the platform now, set new ones in the console.`,
  ].join(' ')
}
