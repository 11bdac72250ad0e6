/** Does this coach teach in somebody's studio? */
import { sb } from '../../../backend.ts'
import { changed } from '../../../ui/draw.ts'
import { panel } from '../../state.ts'

export const membership = {
  /** Its owner's address. Whoever teaches in two studios has no schedule here. */
  myStudioOwner: null as string | null,
}

export async function checkStudioMembership(): Promise<void> {
  const { data } = await sb
    .from('studio_coaches')
    .select('studio_owner_email')
    .eq('coach_email', panel.coachEmail)
    .eq('status', 'active')
    .maybeOne()
  membership.myStudioOwner = data?.studio_owner_email ?? null
  changed()
}
