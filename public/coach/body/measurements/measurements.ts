/** Loads a trainee's measurements, for their list and for telling meetings from weigh-ins at home. */
import { withDay } from '../../../../domain/body.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import type { Card } from '../../card.ts'
import type { Measurement } from './girths.ts'

/** Newest first. */
export const measured = reading((card: Card) =>
  sb.from('body_measurements').select().eq('client_email', card.email).order('date', 'desc'),
)

export const measuredOn = (card: Card, day: string): Measurement | undefined =>
  measured.of(card)?.find(({ date }) => date === day)

/** Takes over a row as it is now stored. Its date may have changed. */
export const putMeasurement = (card: Card, row: Measurement): void =>
  measured.change(card, (rows) =>
    withDay(
      rows.filter(({ id }) => id !== row.id),
      row,
    ),
  )
