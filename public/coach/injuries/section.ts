/** The trainee's injuries. */
import type { Section } from '../card/section.ts'

export const injuriesSection: Section = { id: 'injuries', view: () => null }
