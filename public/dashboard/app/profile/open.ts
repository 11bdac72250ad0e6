/** Opens the trainee's own profile. */
import { opens } from '../../soon.ts'

export const openProfile = opens(async () => (await import('./profile.ts')).openProfile)
