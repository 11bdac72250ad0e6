/** Opens the trainee's own profile. */
import { loadAndOpen } from '../../soon.ts'

export const openProfile = loadAndOpen(async () => (await import('./profile.ts')).openProfile)
