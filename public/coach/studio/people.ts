/** Who trains in the studio: what one needs to know of him at the door. Most of them are other coaches' trainees. */
import type { Procedures } from '../../../backend/client/client.ts'
import { localPart } from '../../../domain/address.ts'
import { sb } from '../../backend.ts'
import { whenLineIsBack } from '../../device/line.ts'
import { isPassing } from '../../rows/once.ts'
import { changed } from '../../ui/draw.ts'
import { panel, traineeOf } from '../state.ts'

type Row = Procedures['studio_people']['result'][number]
/** Whatever was not read of him is unknown, and not empty. */
export type Person = Partial<Row>

const people = new Map<string, Person>()

/** The studio's members. Who can't be read now stays as he was known, or is called by his address. */
export async function loadStudioPeople(): Promise<void> {
  const { data, error } = await sb.rpc('studio_people')
  if (data) knowPeople(data)
  else if (error && isPassing(error)) whenLineIsBack(loadStudioPeople)
}

export function knowPeople(rows: readonly Person[]): void {
  for (const row of rows) if (row.email) people.set(row.email, row)
  changed()
}

/** What was saved on his card is newer than what was read with the week; his balance is the studio's to know. */
export function personOf(email: string): Person {
  const known = people.get(email)
  const trainee = traineeOf(email)
  if (!trainee) return known ?? {}
  const { name, phone, plan_type, coaching_end, coach_email, frozen_until } = trainee
  const sessions_remaining = known?.sessions_remaining ?? trainee.sessions_remaining
  return { ...known, name, phone, plan_type, coaching_end, coach_email, frozen_until, sessions_remaining }
}

export const studioPersonName = (email: string): string => personOf(email).name?.trim() || localPart(email)

/** Does he belong to this studio, as far as was read? */
export const isMember = (email: string): boolean => people.has(email)

/** Is he a trainee of whoever looks? */
export const isMine = (email: string): boolean => traineeOf(email)?.coach_email === panel.coachEmail
