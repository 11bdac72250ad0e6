/** Counts what waits for the studio owner's answer, for the studio's button in the navigation and its tab of packages. */
import type { Answer } from '../../../backend/client/client.ts'
import { sb } from '../../backend.ts'
import { mapAnswer, reading, together } from '../../rows/reading.ts'
import { panel } from '../state.ts'
import { studio } from './studio.ts'

interface Waiting {
  /** Trainees' requests for packages. */
  orders: number
  /** Coaches' requests to teach a class that hasn't begun. */
  teachers: number
}

const waiting = reading(async (_of: typeof studio): Promise<Answer<Waiting>> => {
  const { data, error } = await together({
    orders: sb
      .from('studio_package_orders')
      .select('id')
      .eq('owner_email', panel.coachEmail)
      .eq('status', 'requested'),
    teachers: sb
      .from('studio_coach_bookings')
      .select('slot_id')
      .eq('owner_email', panel.coachEmail)
      .eq('status', 'pending'),
  })
  if (error) return { data: null, error }
  const orders = data.orders.length
  const asked = data.teachers.map(({ slot_id }) => slot_id)
  if (!asked.length) return { data: { orders, teachers: 0 }, error: null }
  const classes = sb
    .from('studio_slots')
    .select('id')
    .in('id', asked)
    .gt('slot_start', new Date().toISOString())
    .neq('status', 'cancelled')
  return mapAnswer(await classes, (ahead) => {
    const ids = new Set(ahead.map(({ id }) => id))
    return { orders, teachers: asked.filter((id) => ids.has(id)).length }
  })
})

export const loadStudioWaiting = (): unknown => panel.isStudioOwner && waiting.load(studio)

export const waitingOrders = (): number => waiting.of(studio)?.orders ?? 0
export const waitingInStudio = (): number => waitingOrders() + (waiting.of(studio)?.teachers ?? 0)
