/** The trainee's cardio target and his year. */
import type { Section } from '../card/section.ts'

export const cardioSection: Section = { id: 'cardio', view: () => null }
