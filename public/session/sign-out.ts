/** Ways out of a page for whoever is signed in. */
import { sb } from '../backend.ts'

/** Loading again would not help: the bad token would stay. */
export async function zvRelogin(): Promise<void> {
  await sb.auth.signOut({ thisDevice: true })
  try {
    for (const key of Object.keys(localStorage)) if (key.startsWith('sb-')) localStorage.removeItem(key)
  } catch {
    // Without storage there is nothing to forget.
  }
  location.replace('/login/')
}
