/** Returns whether the trainee belongs to a studio, and so has a punch card. */
import { app } from '../state.ts'

export const inStudio = (): boolean => {
  const { studio_owner_email, client_type } = app.clientData ?? {}
  return !!studio_owner_email && (client_type === 'studio' || client_type === 'both')
}
