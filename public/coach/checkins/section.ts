/** The trainee's weekly check-ins. */
import type { Section } from '../card/section.ts'

export const checkinsSection: Section = { id: 'checkins', jump: "📋 צ'ק-אין", view: () => null }
