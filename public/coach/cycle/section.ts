/** The trainee's cycle of strength weeks. */
import type { Section } from '../card/section.ts'

export const cycleSection: Section = { id: 'cycle', jump: '🔄 סייקל', view: () => null }
