/**
 * Checks the three database roles that requests run as. Roles belong to the whole PostgreSQL server, and a database
 * dump doesn't include them. So they may be missing on a new server, or for a second installation with its own user.
 */
import type { Sql } from 'postgres'
import { StartupError } from '../startup-error.ts'

/** Returns an error with the SQL that a superuser must run first, or null if this database user has all it needs. */
export async function missingRoles(sql: Sql): Promise<StartupError | null> {
  const roles = await sql<{ name: string; exists: boolean; passes: boolean; isOurs: boolean }[]>`
    select name, rolname is not null as "exists", name <> 'server' or rolbypassrls as passes,
      pg_has_role(rolname, case when current_setting('server_version_num')::int < 160000 then 'MEMBER' else 'SET' end) as "isOurs"
    from unnest('{guest,signed_in,server}'::text[]) with ordinality wanted (name, place)
    left join pg_roles on rolname = name order by place`
  const lines = roles.flatMap(({ name, exists, passes }) => {
    const trait = name === 'server' ? ' bypassrls' : ''
    if (!exists) return `create role ${name} nologin${trait};`
    return passes ? [] : `alter role ${name}${trait};`
  })
  const others = roles.filter(({ isOurs }) => !isOurs).map(({ name }) => name)
  if (others.length) {
    const [user] = await sql`select quote_ident(current_user) as name`
    lines.push(`grant ${others.join(', ')} to ${user!.name};`)
  }
  if (!lines.length) return null
  return new StartupError(`The database user lacks the roles that requests run as. Run this as a superuser, then start again:

${lines.map((line) => `  ${line}`).join('\n')}
`)
}
