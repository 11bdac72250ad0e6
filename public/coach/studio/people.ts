/** The people who train in the studio, with what its staff need to know. Most are other coaches' trainees. */
import type { Procedures } from '../../../backend/client/client.ts'
import { localPart } from '../../../domain/address.ts'
import { periodOf } from '../../../domain/coaching-period.ts'
import { sb } from '../../backend.ts'
import { reading } from '../../rows/reading.ts'
import { changed } from '../../ui/draw.ts'
import { panel, traineeOf } from '../state.ts'
import { studio } from './studio.ts'

type Row = Procedures['studio_people']['result'][number]
/** A missing field is unknown, not empty. */
type Person = Partial<Row>

const people = new Map<string, Person>()

const members = reading(async (_of: typeof studio) => {
  const answer = await sb.rpc('studio_people')
  if (answer.data) {
    people.clear() // some may have left
    updatePeople(answer.data)
  }
  return answer
})

/** Loads the studio's members. If that fails, known data stays, and unknown members are shown by email address. */
export const loadStudioPeople = (): Promise<unknown> => members.load(studio)

export function updatePeople(rows: readonly Person[]): void {
  for (const row of rows) if (row.email) people.set(row.email, row)
  changed()
}

/** Returns what is known about a person. The panel's list is newer than the studio's, except for the workouts left. */
export function personOf(email: string): Person {
  members.of(studio) // so that the screen says when its people couldn't be loaded again
  const known = people.get(email)
  const trainee = traineeOf(email)
  if (!trainee) return known ?? {}
  const { name, phone, coach_email, frozen_until } = trainee
  const sessions_remaining = known?.sessions_remaining ?? trainee.sessions_remaining
  return { ...known, name, phone, ...periodOf(trainee), coach_email, frozen_until, sessions_remaining }
}

export const studioPersonName = (email: string): string => personOf(email).name?.trim() || localPart(email)

/** Returns the members by name. Empty until they have loaded. */
export const membersByName = (): string[] =>
  [...people.keys()].sort((a, b) => studioPersonName(a).localeCompare(studioPersonName(b), 'he'))

/** Whether the person is a member of this studio. False until the members have loaded. */
export const isMember = (email: string): boolean => people.has(email)

/** Says how the first trainee joins the studio. Null if it has members, or if they haven't loaded. */
export const howToJoin = (): string | null =>
  members.of(studio) && !people.size
    ? 'עוד אין חברים בסטודיו. בכרטיס של מתאמן, לחץ על 🎟️ ותן לו חבילה: אחרי זה הוא יראה את השיעורים באפליקציה וישבץ את עצמו.'
    : null

/** Whether the person is a trainee of the signed-in coach. */
export const isMine = (email: string): boolean => traineeOf(email)?.coach_email === panel.coachEmail
