/** The trainee's receipts. */
import type { Section } from '../card/section.ts'

export const receiptsSection: Section = { id: 'receipts', view: () => null }
