/** The trainee's profile and subscription. */
import type { Section } from '../card/section.ts'

export const profileSection: Section = { id: 'profile', view: () => null }
