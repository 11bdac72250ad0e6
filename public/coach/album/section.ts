/** The trainee's photos of his body. */
import type { Section } from '../card/section.ts'

export const albumSection: Section = { id: 'album', view: () => null }
