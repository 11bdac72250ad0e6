/** The studio of the signed-in owner: its row, and the coaches who work there. */
import { localPart } from '../../../domain/address.ts'
import { sb } from '../../backend.ts'
import { reading } from '../../rows/reading.ts'
import { panel } from '../state.ts'

/** Of it everything here is read. */
export const studio = {}

/** Of an owner's panel, at each start: the first one makes the row, unless it came with the role. */
export const studioRow = reading(async (_of: typeof studio) => {
  const { coachEmail: owner_email, coachName } = panel
  const found = await sb.from('studios').select().eq('owner_email', owner_email).maybeOne()
  if (found.error || found.data) return found
  const name = coachName || 'הסטודיו שלי'
  return sb.from('studios').insert({ owner_email, name }).returning().maybeOne()
})

export const loadStudio = (): Promise<unknown> => studioRow.load(studio)

/** His coaches, in the order in which they came. Read each time the studio is opened; `load` after a change. */
export const studioCoaches = reading((_of: typeof studio) =>
  sb.from('studio_coaches').select().eq('studio_owner_email', panel.coachEmail).order('created_at'),
)

/** For a picker: the owner, then each of his coaches. */
export const coachChoices = (
  coaches: readonly { coach_email: string }[],
): (readonly [email: string, text: string])[] => [
  [panel.coachEmail, `${panel.coachName || panel.coachEmail} (אני)`],
  ...coaches.map(({ coach_email }) => [coach_email, localPart(coach_email)] as const),
]
