/** The circumferences that a coach measures, and the trainee's measurements. */
import type { Tables } from '../../../../backend/client/client.ts'
import { withDay } from '../../../../domain/body.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import type { Card } from '../../card.ts'
import type { Trainee } from '../../state.ts'

export type Measurement = Tables['body_measurements']['row']

export const MEASUREMENT_COLUMNS = [
  ['shoulders', 'כתפיים'],
  ['chest', 'חזה'],
  ['right_arm_relax', 'יד ימין רפויה'],
  ['right_arm_flex', 'יד ימין לחוצה'],
  ['left_arm_relax', 'יד שמאל רפויה'],
  ['left_arm_flex', 'יד שמאל לחוצה'],
  ['right_quad', 'ירך ימין 4 ראשי'],
  ['left_quad', 'ירך שמאל 4 ראשי'],
  ['right_ham', 'המסטרינג ימין'],
  ['left_ham', 'המסטרינג שמאל'],
  ['waist', 'מותן'],
  ['hips', 'ישבן'],
] as const

export type Girth = (typeof MEASUREMENT_COLUMNS)[number][0]
export type Girths = Partial<Record<Girth, number | null>>

/** Hips are measured on women only. */
export const measurementColumns = ({ gender }: Pick<Trainee, 'gender'>) =>
  MEASUREMENT_COLUMNS.filter(([girth]) => girth !== 'hips' || gender === 'female')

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
