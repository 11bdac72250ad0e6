/** The workouts that the trainee logged. */
import type { Section } from '../card/section.ts'

export const logSection: Section = { id: 'client-logs', view: () => null }
