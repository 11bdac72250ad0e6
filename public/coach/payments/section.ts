/** What the trainee pays month by month, and how it is split with a deputy. */
import type { Section } from '../card/section.ts'

export const paymentsSection: Section = { id: 'pay-card', view: () => null }
