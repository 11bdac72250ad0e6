/** The trainee's weigh-ins. */
import type { Section } from '../card/section.ts'

/**
 * `view` always returns null, so this entry draws no content itself.
 */
export const progressSection: Section = { id: 'progress', jump: '📈 התקדמות', view: () => null }
