/** The signed-in owner's studio: its row, and its coaches. */
import { localPart } from '../../../domain/address.ts'
import { sb } from '../../backend.ts'
import { reading } from '../../rows/reading.ts'
import { panel } from '../state.ts'

/** The key for all data of the studio: it belongs to the panel, not to one opening of a screen. */
export const studio = {}

/** The studio's row. Usually it is created with the owner's role; if it is missing, loading it creates it. */
export const studioRow = reading(async (_of: typeof studio) => {
  const { coachEmail: owner_email, coachName } = panel
  const found = await sb.from('studios').select().eq('owner_email', owner_email).maybeOne()
  if (found.error || found.data) return found
  const name = coachName || 'הסטודיו שלי'
  return sb.from('studios').insert({ owner_email, name }).returning().maybeOne()
})

export const loadStudio = (): Promise<unknown> => studioRow.load(studio)

/** The studio's coaches, oldest first. They load each time the studio is opened. Call `load` after a change. */
export const studioCoaches = reading((_of: typeof studio) =>
  sb.from('studio_coaches').select().eq('studio_owner_email', panel.coachEmail).order('created_at'),
)

/** Names a coach. Classes and the weekly template may still name one who has left the studio. */
export function coachText(email: string): string {
  const coaches = studioCoaches.of(studio)
  const hasLeft =
    coaches && email !== panel.coachEmail && !coaches.some(({ coach_email }) => coach_email === email)
  return `${hasLeft ? 'לשעבר: ' : ''}${localPart(email)}`
}

/** Returns the choices for a coach field: the owner, then the studio's coaches. */
export const coachChoices = (
  coaches: readonly { coach_email: string }[],
): (readonly [email: string, text: string])[] => [
  [panel.coachEmail, `${panel.coachName || panel.coachEmail} (אני)`],
  ...coaches.map(({ coach_email }) => [coach_email, localPart(coach_email)] as const),
]
