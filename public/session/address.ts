/** Moves an open page to the signed-in user's new email address, for instance after the coach corrected a trainee's. */
import { sb } from '../backend.ts'
import { remember, remembered } from '../device/memory.ts'

/** Calls `goOn` with the new address, after moving the data that this device keeps under the old one. */
export function whenAddressChanges(goOn: (current: string) => unknown): void {
  sb.auth.onNewAddress((old, current) => {
    moveKept(old, current)
    goOn(current)
  })
  // The device may have been signed out when the address changed.
  sb.auth.onChange((_event, session) => {
    for (const old of session?.was ?? []) moveKept(old, session!.email)
  })
}

/** The keys of one person's data end in that person's email address, as in "ql_active_workout_…". */
function moveKept(old: string, current: string): void {
  if (old === current) return // changed back since the sign-in
  for (const name of namesOf(old)) {
    const moved = name.slice(0, -old.length) + current
    // Another tab may have moved it already, and written newer data since.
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
