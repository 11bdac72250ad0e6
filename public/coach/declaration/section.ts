/** Whether the trainee signed his health declaration. */
import type { Section } from '../card/section.ts'

export const declarationSection: Section = { id: 'declaration', view: () => null }
