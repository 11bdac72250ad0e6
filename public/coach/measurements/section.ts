/** The trainee's measurements. */
import type { Section } from '../card/section.ts'

/**
 * Gives the section its id and jump label, and renders nothing.
 */
export const measurementsSection: Section = { id: 'measurements', jump: '📏 היקפים', view: () => null }
