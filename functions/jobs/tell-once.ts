import type { Condition, Tables } from '../../backend/client/client.ts'
import type { Call } from '../function.ts'
import { read } from './read.ts'
import { isDryRun } from './run.ts'

type Row = Tables['clients']['row']
type Marks =
  | 'renewal_nudge_end'
  | 'renewal_nudge_card'
  | 'charge_push_at'
  | 'period_end_push'
  | 'checkin_push_at'
  | 'lapse_told'

/**
 * Tells a trainee something, unless their row has the mark already. Sets it first, so that two runs can't both tell them,
 * and restores it if `tell` fails. Returns null if another run was faster. A dry run tells nobody.
 */
export async function tellOnce<Mark extends Marks, Told>(
  call: Pick<Call, 'sb' | 'query'>,
  trainee: Pick<Row, 'email' | Mark>,
  mark: Mark,
  value: NonNullable<Row[Mark]>,
  tell: () => Promise<Told>,
): Promise<Told | null | undefined> {
  if (isDryRun(call)) return
  const own = (change: Partial<Row>) => call.sb.from('clients').update(change).eq('email', trainee.email)
  const taken = await read(
    own({ [mark]: value })
      .any([mark, 'is', null], [mark, 'neq', value] as Condition<Row>)
      .returning('email'),
  )
  if (!taken.length) return null
  try {
    return await tell()
  } catch (error) {
    await own({ [mark]: trainee[mark] }).eq(mark, value)
    throw error
  }
}
