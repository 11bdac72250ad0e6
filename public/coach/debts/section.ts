/** What the trainee owes, and what he paid of it. */
import type { Section } from '../card/section.ts'

export const debtSection: Section = { id: 'debt-card', view: () => null }
