/** The signed-in coach's studio: its row, its coaches, and what waits for its owner. Or the studio where they teach. */

import { sb } from '../../backend.ts'
import { mapAnswer, reading } from '../../rows/reading.ts'
import { coachNameOf } from '../../shared/coach-names.ts'
import { selectField } from '../../ui/field.ts'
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

const studiosOfOthers = reading((_of: typeof studio) => sb.rpc('coached_studios'))

export const loadStudio = (): Promise<unknown> => studioRow.load(studio)
/** Finds out whether the coach teaches in another coach's studio. */
export const checkStudioMembership = (): Promise<unknown> => studiosOfOthers.load(studio)

/** Returns the email of that studio's owner. Null also for a coach of two studios, who gets no schedule here. */
export function myStudioOwner(): string | null {
  const owners = studiosOfOthers.of(studio) ?? []
  return owners.length === 1 ? owners[0]! : null
}

/** The numbers of trainees' requests for packages, and of coaches' requests to teach a class that hasn't begun. */
const waiting = reading(async (_of: typeof studio) =>
  mapAnswer(await sb.rpc('studio_waiting'), ([counts]) => counts!),
)

export const loadStudioWaiting = (): unknown => panel.isStudioOwner && waiting.load(studio)

export const waitingOrders = (): number => waiting.of(studio)?.orders ?? 0
export const waitingInStudio = (): number => waitingOrders() + (waiting.of(studio)?.teachers ?? 0)

/** The studio's coaches, oldest first. They load each time the studio is opened. Call `load` after a change. */
export const studioCoaches = reading((_of: typeof studio) =>
  sb.from('studio_coaches').select().eq('studio_owner_email', panel.coachEmail).order('created_at'),
)

/** Names a coach. Classes and the weekly template may still name one who has left the studio. */
export function coachText(email: string): string {
  const coaches = studioCoaches.of(studio)
  const hasLeft =
    coaches && email !== panel.coachEmail && !coaches.some(({ coach_email }) => coach_email === email)
  return `${hasLeft ? 'לשעבר: ' : ''}${coachNameOf(email)}`
}

/** Returns who usually teaches this type of class. If that coach has left the studio, or there is none, it's the owner. */
export const usualCoach = ({ default_coach_email: usual }: { default_coach_email: string | null }): string =>
  studioCoaches.of(studio)?.some(({ coach_email }) => coach_email === usual) ? usual! : panel.coachEmail

interface CoachField {
  value: string | null
  change(email: string | null): void
}

/** Lets the owner choose who teaches: themselves or one of the studio's coaches. `nobody` is the text for no coach. */
export const coachField = (field: CoachField, nobody?: string): unknown =>
  studioCoaches.view(studio, 'רשימת המאמנים לא נטענה', (coaches) =>
    selectField({
      label: 'מאמן',
      choices: [
        ...(nobody ? [[null, nobody] as const] : []),
        [panel.coachEmail, `${panel.coachName || panel.coachEmail} (אני)`],
        ...coaches.map(({ coach_email }) => [coach_email, coachNameOf(coach_email)] as const),
      ],
      unknown: coachText(field.value ?? ''),
      ...field,
    }),
  )
