/** Loads a trainee's weigh-ins, entered by the trainee or by the coach. */
import type { Tables } from '../../../../backend/client/client.ts'
import { leanMass, withDay, withNewest } from '../../../../domain/body.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import type { Card } from '../../card.ts'
import { storedElsewhere } from '../../profile-form.ts'
import { measured } from '../measurements/measurements.ts'

export type WeighIn = Tables['progress_entries']['row']
export type WeighInType = 'home' | 'meeting'

export const TYPE_WORDS = { home: '⚖️ שקילה ביתית', meeting: '📏 פגישה' } as const

const NEWEST = 90

/** Newest first. */
export const progress = reading((card: Card) => {
  const rows = sb.from('progress_entries').select().eq('client_email', card.email)
  return rows.order('date', 'desc').limit(NEWEST)
})

/** A trainee's own weigh-in has no type. It counts as a meeting if the coach measured the trainee on that day. */
export const weighInTypeOf = (
  { entry_type, date }: Pick<WeighIn, 'entry_type' | 'date'>,
  measured: readonly { date: string }[],
): WeighInType =>
  (entry_type as WeighInType | null) ?? (measured.some((row) => row.date === date) ? 'meeting' : 'home')

export const typeOn = (card: Card, weighIn: WeighIn): WeighInType =>
  weighInTypeOf(weighIn, measured.of(card) ?? [])

type Condition = Pick<WeighIn, 'date' | 'weight' | 'body_fat_pct'>

/** All weigh-ins with body fat, newest first: the best one may be older than those in `progress`. */
const conditions = reading((card: Card) => {
  const rows = sb.from('progress_entries').select('date,weight,body_fat_pct').eq('client_email', card.email)
  return rows.notNull('body_fat_pct').order('date', 'desc')
})

/** Returns the newest weigh-ins and all earlier ones with body fat. Undefined until the earlier ones have loaded. */
function everyCondition(card: Card, newest: readonly WeighIn[]): readonly Condition[] | undefined {
  conditions.begin(card)
  const all = conditions.of(card)
  return all && withNewest<Condition>(all, newest)
}

/** Returns the weigh-in with the highest lean mass, the newest of equal ones. Undefined until all have loaded. */
export const bestCondition = (card: Card, newest: readonly WeighIn[]): Condition | undefined =>
  everyCondition(card, newest)?.reduce<Condition | undefined>(
    (best, weighIn) => ((leanMass(weighIn) ?? 0) > (best ? leanMass(best)! : 0) ? weighIn : best),
    undefined,
  )

/** Returns the body fat that was measured last. Most weigh-ins have only a weight. */
export const latestFat = (card: Card, newest: readonly WeighIn[]): number | null | undefined =>
  (everyCondition(card, newest) ?? newest).find(({ body_fat_pct }) => body_fat_pct)?.body_fat_pct

export const putWeighIn = (card: Card, weighIn: WeighIn): void =>
  progress.change(card, (weighIns) => withDay(weighIns, weighIn))

/** Shows the trainee's current weight, which the database updates when a weigh-in is saved. */
export async function followWeight(card: Card): Promise<void> {
  const { data } = await sb.from('clients').select('current_weight').eq('email', card.email).maybeOne()
  if (data) storedElsewhere(card, data)
}
