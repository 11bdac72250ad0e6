/** Loads a trainee's weigh-ins, entered by the trainee or by the coach. */
import type { Tables } from '../../../../backend/client/client.ts'
import { leanMass, withDay } from '../../../../domain/body.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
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

/**
 * Returns the type of an entry. Those from trainees have none: they count as a meeting if the coach measured the
 * trainee on that day.
 */
export const entryTypeOf = (
  { entry_type, date }: Pick<Entry, 'entry_type' | 'date'>,
  measured: readonly { date: string }[],
): EntryType =>
  (entry_type as EntryType | null) ?? (measured.some((row) => row.date === date) ? 'meeting' : 'home')

export const typeOn = (card: Card, entry: Entry): EntryType => entryTypeOf(entry, measured.of(card) ?? [])

/** Returns the entry with the highest lean mass, and the newest of equal ones. */
export const bestCondition = (entries: readonly Entry[]): Entry | undefined =>
  entries.reduce<Entry | undefined>(
    (best, entry) => ((leanMass(entry) ?? 0) > (best ? leanMass(best)! : 0) ? entry : best),
    undefined,
  )

export const holdEntry = (card: Card, entry: Entry): void =>
  progress.change(card, (entries) => withDay(entries, entry))

/** Shows the trainee's current weight, which the database updates when a weigh-in is saved. */
export async function followWeight(card: Card): Promise<void> {
  const { data } = await sb.from('clients').select('current_weight').eq('email', card.email).maybeOne()
  if (data) storedElsewhere(card, data)
}
