/** A trainee's card takes the main area. Its code comes with the first one. */
import { later } from '../../ui/later.ts'
import { show } from '../screen.ts'

const card = later(async () => (await import('./card.ts')).traineeCard)

export const openTrainee = (email: string): void =>
  show({ id: email, view: (opening) => card(email, opening) })
