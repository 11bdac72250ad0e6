/** Orders that need the owner: a payment to confirm, or a parcel to send. */
import type { Tables } from '../../../backend/client/client.ts'
import { sb } from '../../backend.ts'
import { reading } from '../../rows/reading.ts'
import { wholePage } from '../people.ts'

export type Order = Tables['shop_orders']['row']

export const isOpen = ({ status }: Order): boolean => status === 'submitted' || status === 'paid'

/** Oldest first. */
export const openOrders = reading((_: typeof wholePage) =>
  sb.from('shop_orders').select().in('status', ['submitted', 'paid']).order('submitted_at').order('id'),
)

/** Undefined until they have loaded. */
export const countOrders = (status: 'submitted' | 'paid'): number | undefined =>
  openOrders.of(wholePage)?.filter((order) => order.status === status).length
