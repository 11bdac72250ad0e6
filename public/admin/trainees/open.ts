/** A trainee's card takes the main area. Its code comes with the first one. */
import { later } from '../../ui/later.ts'
import type { Coach } from '../people.ts'
import { show } from '../screen.ts'

const card = later(async () => (await import('./card.ts')).traineeCard)

export const openTrainee = (email: string): Promise<boolean> =>
  show({ id: email, view: (opening) => card(email, opening, openTrainee) })

/** Adds one: to a coach, or to nobody yet. */
export const openAdd = async (coach?: Coach): Promise<void> => (await import('./add.ts')).openAddModal(coach)
