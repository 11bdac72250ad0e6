/** Why a coach may not write to a trainee: the database goes through his rights, one by one. */
import { sb } from '../../../backend.ts'

/** The first one that is missing; null when nothing could be found out. */
export async function missingRight(client: string): Promise<string | null> {
  const { data } = await sb.rpc('deputy_selftest', { p_client: client })
  if (!data) return null
  const missing = data.find(({ תוצאה: isThere }) => !isThere)
  if (!missing) return 'ההרשאות תקינות — נסה לרענן את הדף (🔄)'
  return `חסר: ${[missing.בדיקה, missing.פרטים].filter(Boolean).join(' · ')}`
}
