/** How the trainee kept his habits this week. */
import type { Section } from '../card/section.ts'

export const habitsSection: Section = { id: 'habits', view: () => null }
