/** Opens a trainee's card in the main area. Its code loads with the first card. */
import { later } from '../../ui/later.ts'
import type { Coach } from '../people.ts'
import { show } from '../screen.ts'

const card = later(async () => (await import('./card.ts')).traineeCard)

export const openTrainee = (email: string): Promise<boolean> =>
  show({ id: email, view: (opening) => card(email, opening, openTrainee) })

/** Opens the form for a new trainee, of this coach or without one. */
export const openAdd = async (coach?: Coach): Promise<void> => (await import('./add.ts')).openAddModal(coach)
