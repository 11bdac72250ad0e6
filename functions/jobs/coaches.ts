/**
 * Tells who works as a coach. A trainee's row may still name one whom the owner removed, refused or hasn't approved.
 */
import type { Call } from '../function.ts'
import { read } from './read.ts'

export async function workingCoaches({ sb, settings }: Pick<Call, 'sb' | 'settings'>): Promise<Set<string>> {
  const approved = sb.from('coaches').select('email').any(['role', 'is', null], ['role', 'neq', 'pending'])
  return new Set([settings.adminEmail, ...(await read(approved)).map(({ email }) => email)])
}

/** Returns whether the owner has approved the coach in this row. */
export const isApproved = (coach: { role: string | null } | null): boolean =>
  !!coach && coach.role !== 'pending'
