/** Finds out whether the signed-in coach teaches in another coach's studio. */
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { panel } from '../../state.ts'

export const membership = reading(({ coachEmail }: typeof panel) =>
  sb
    .from('studio_coaches')
    .select('studio_owner_email')
    .eq('coach_email', coachEmail)
    .eq('status', 'active')
    .maybeOne(),
)

export const checkStudioMembership = (): Promise<unknown> => membership.load(panel)

/** Returns the email of the studio's owner. Null also for a coach of two studios, who gets no schedule here. */
export const myStudioOwner = (): string | null => membership.of(panel)?.studio_owner_email ?? null
