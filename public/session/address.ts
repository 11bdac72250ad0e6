/** His coach corrected the address of whoever is signed in: the page goes on under the new one. */
import { sb } from '../backend.ts'
import { remember, remembered } from '../device/memory.ts'

/** `goOn` hears the new address once what this device keeps under the old one has moved along. */
export const whenAddressChanges = (goOn: (current: string) => unknown): unknown =>
  sb.auth.onNewAddress((old, current) => {
    moveKept(old, current)
    goOn(current)
  })

/** What belongs to one person is kept under a name that ends in his address, as in "ql_active_workout_…". */
function moveKept(old: string, current: string): void {
  for (const name of namesOf(old)) {
    const moved = name.slice(0, -old.length) + current
    // Another tab may have been quicker, and gone on since.
    if (remembered(moved) === null) remember(moved, remembered(name))
    remember(name, null)
  }
}

function namesOf(address: string): string[] {
  try {
    return Object.keys(localStorage).filter((name) => name.endsWith(`_${address}`))
  } catch {
    return []
  }
}
