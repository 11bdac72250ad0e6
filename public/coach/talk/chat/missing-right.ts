/** Finds out why a coach can't write to a trainee. The database checks the coach's rights one by one. */
import { sb } from '../../../backend.ts'

/** Returns a message that names the first missing right or says that all are there. Null if the check failed. */
export async function missingRight(client: string): Promise<string | null> {
  const { data } = await sb.rpc('deputy_selftest', { p_client: client })
  if (!data) return null
  const missing = data.find(({ תוצאה: isThere }) => !isThere)
  if (!missing) return 'ההרשאות תקינות — נסה לרענן את הדף (🔄)'
  return `חסר: ${[missing.בדיקה, missing.פרטים].filter(Boolean).join(' · ')}`
}
