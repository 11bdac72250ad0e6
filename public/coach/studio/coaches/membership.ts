/** Finds out whether the signed-in coach teaches in another coach's studio. */
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { panel } from '../../state.ts'

const studios = reading((_: typeof panel) => sb.rpc('coached_studios'))

export const checkStudioMembership = (): Promise<unknown> => studios.load(panel)

/** Returns the email of the studio's owner. Null also for a coach of two studios, who gets no schedule here. */
export function myStudioOwner(): string | null {
  const owners = studios.of(panel) ?? []
  return owners.length === 1 ? owners[0]! : null
}
