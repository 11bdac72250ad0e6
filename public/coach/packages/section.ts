/** The package that the trainee bought. */
import type { Section } from '../card/section.ts'

export const packageSection: Section = { id: 'pkg-card', view: () => null }
