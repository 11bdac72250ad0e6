/** The trainee's training plan. */
import type { Answer, Tables } from '../../../backend/client/client.ts'
import type { Card } from '../card/card.ts'
import type { Section } from '../card/section.ts'

export const trainingSection: Section = { id: 'training', afterReading: true, view: () => null }

/** Takes over the trainee's plan as the card read it. After a failed read nothing may be saved. */
export function openTraining(
  _card: Card,
  _answer: Answer<Pick<Tables['training_plans']['row'], 'plan'> | null>,
): void {}
