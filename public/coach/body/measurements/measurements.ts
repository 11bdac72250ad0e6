/** What the coach measured on the open trainee: for the list of it, and for telling meetings from weigh-ins at home. */
import { withDay } from '../../../../domain/body.ts'
import { sb } from '../../../backend.ts'
import { changed } from '../../../ui/draw.ts'
import { recordOf } from '../../../ui/sections.ts'
import type { Card } from '../../card.ts'
import type { Measurement } from './girths.ts'

export const measuredOf = recordOf(
  (_card: Card): { state: 'loading' | 'failed' | 'loaded'; rows: Measurement[] } => ({
    state: 'loading',
    rows: [],
  }),
)

export async function loadMeasurementsForClient(card: Card): Promise<void> {
  const { data } = await sb
    .from('body_measurements')
    .select()
    .eq('client_email', card.email)
    .order('date', 'desc')
  Object.assign(measuredOf(card), data ? { state: 'loaded', rows: data } : { state: 'failed' })
  changed()
}

/** A row as it is stored now; its day may have changed. */
export function holdMeasurement(card: Card, row: Measurement): void {
  const measured = measuredOf(card)
  measured.rows = withDay(
    measured.rows.filter(({ id }) => id !== row.id),
    row,
  )
  changed()
}
