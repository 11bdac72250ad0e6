/** Meetings with the trainee. */
import type { Section } from '../card/section.ts'

export const meetingsSection: Section = { id: 'meetings', view: () => null }
