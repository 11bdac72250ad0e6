/** The names of the coaches whom the signed-in person works or trains with. */
import { localPart } from '../../domain/address.ts'
import { sb } from '../backend.ts'
import { mapAnswer, reading } from '../rows/reading.ts'

const here = {}

const names = reading(async (_: typeof here) =>
  mapAnswer(await sb.rpc('coach_names'), (rows) => new Map(rows.map(({ email, name }) => [email, name]))),
)

export const loadCoachNames = (): Promise<unknown> => names.load(here)

/** Returns the coach's name. Until the names have loaded, and for a coach without one, the address's first part. */
export function coachNameOf(email: string): string {
  names.begin(here)
  return names.of(here)?.get(email) ?? localPart(email)
}
