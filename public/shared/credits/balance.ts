/** A coach's AI credits. */
import { sb } from '../../backend.ts'

/** Null: it could not be read, which is not 0. */
export async function readBalance(coachEmail: string): Promise<number | null> {
  const { data, error } = await sb
    .from('coach_tokens')
    .select('balance')
    .eq('coach_email', coachEmail)
    .maybeOne()
  return error ? null : (data?.balance ?? 0)
}
