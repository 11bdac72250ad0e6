/** Does this coach teach in somebody's studio? */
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

/** Its owner's address. Whoever teaches in two studios has no schedule here. */
export const myStudioOwner = (): string | null => membership.of(panel)?.studio_owner_email ?? null
