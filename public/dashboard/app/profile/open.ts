/** The way to the trainee's own details. */
import { opens } from '../../soon.ts'

export const openProfile = opens(async () => (await import('./profile.ts')).openProfile)
