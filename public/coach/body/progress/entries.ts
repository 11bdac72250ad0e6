/** The open trainee's weigh-ins: his own, and what his coach recorded at home and at meetings. */
import type { Tables } from '../../../../backend/client/client.ts'
import { latestWeighed, leanMass, withDay } from '../../../../domain/body.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../session/reading.ts'
import type { Card } from '../../card.ts'
import { storedElsewhere } from '../../trainee/profile/form.ts'
import { measured } from '../measurements/measurements.ts'

export type Entry = Tables['progress_entries']['row']
export type EntryType = 'home' | 'meeting'

export const TYPE_WORDS = { home: '⚖️ שקילה ביתית', meeting: '📏 פגישה' } as const

const NEWEST = 90

/** Newest first. */
export const progress = reading((card: Card) => {
  const his = sb.from('progress_entries').select().eq('client_email', card.email)
  return his.order('date', 'desc').limit(NEWEST)
})

/** One that the trainee wrote has no type: it was a meeting if his coach measured him on that day. */
export const progTypeOf = (
  { entry_type, date }: Pick<Entry, 'entry_type' | 'date'>,
  measured: readonly { date: string }[],
): EntryType =>
  (entry_type as EntryType | null) ?? (measured.some((row) => row.date === date) ? 'meeting' : 'home')

export const typeOn = (card: Card, entry: Entry): EntryType => progTypeOf(entry, measured.of(card) ?? [])

/** The most muscle he carried; between equal ones the newest. */
export const bestCondition = (entries: readonly Entry[]): Entry | undefined =>
  entries.reduce<Entry | undefined>(
    (best, entry) => ((leanMass(entry) ?? 0) > (best ? leanMass(best)! : 0) ? entry : best),
    undefined,
  )

export const holdEntry = (card: Card, entry: Entry): void =>
  progress.change(card, (entries) => withDay(entries, entry))

/**
 * What his row says he weighs follows the newest weigh-in, and never goes back to an older one. He may have weighed
 * himself since the card was opened, so the stored ones are asked.
 */
export async function followWeight(card: Card, { date, weight }: Entry): Promise<void> {
  const newest = await sb
    .from('progress_entries')
    .select('date,weight')
    .eq('client_email', card.email)
    .gt('weight', 0)
    .order('date', 'desc')
    .limit(1)
  if (latestWeighed(newest.data ?? [])?.date !== date) return
  const update = sb.from('clients').update({ current_weight: weight }).eq('email', card.email)
  const { data } = await update.returning('email')
  if (data?.length) storedElsewhere(card, { current_weight: weight })
}
