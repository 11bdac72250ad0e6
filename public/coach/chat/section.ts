/** The private chat with the trainee. */
import type { Section } from '../card/section.ts'

export const chatSection: Section = { id: 'chat', jump: "💬 צ'אט", view: () => null }
