/** The coach's private notes on the trainee. */
import type { Section } from '../card/section.ts'

export const notesSection: Section = { id: 'notes', view: () => null }
