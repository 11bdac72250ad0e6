/** What the trainee has in a studio. */
import { app } from '../state.ts'

/** Whether the trainee belongs to a studio, and so has a punch card. */
export const inStudio = (): boolean => {
  const { studio_owner_email, client_type } = app.clientData ?? {}
  return !!studio_owner_email && ['studio', 'both', 'freelancer'].includes(client_type ?? '')
}

/** Whether the trainee has only a punch card, without coaching. */
export const hasOnlyClasses = (): boolean => inStudio() && app.clientData?.client_type === 'studio'
