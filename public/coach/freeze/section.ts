/** Pausing the trainee's subscription. */
import type { Section } from '../card/section.ts'

export const freezeSection: Section = { id: 'freeze', view: () => null }
