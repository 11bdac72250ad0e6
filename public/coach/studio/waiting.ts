/** Counts what waits for the studio owner's answer, for the studio's button in the panel's navigation. */
import type { Answer } from '../../../backend/client/client.ts'
import { sb } from '../../backend.ts'
import { mapAnswer, reading, together } from '../../rows/reading.ts'
import { panel } from '../state.ts'
import { studio } from './studio.ts'

/** Trainees' requests for packages, and coaches' requests to teach a class that hasn't begun. */
const waiting = reading(async (_of: typeof studio): Promise<Answer<number>> => {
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
  const { orders, teachers } = data
  if (!teachers.length) return { data: orders.length, error: null }
  const asked = teachers.map(({ slot_id }) => slot_id)
  const classes = sb
    .from('studio_slots')
    .select('id')
    .in('id', asked)
    .gt('slot_start', new Date().toISOString())
    .neq('status', 'cancelled')
  return mapAnswer(await classes, (ahead) => {
    const ids = new Set(ahead.map(({ id }) => id))
    return orders.length + asked.filter((id) => ids.has(id)).length
  })
})

export const loadStudioWaiting = (): unknown => panel.isStudioOwner && waiting.load(studio)

export const waitingInStudio = (): number => waiting.of(studio) ?? 0
