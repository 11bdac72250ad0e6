/** The seven days before a competition. */
import type { Section } from '../card/section.ts'

export const peakWeekSection: Section = { id: 'peak-week', view: () => null }
