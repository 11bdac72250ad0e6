/** Loads the coach's plan for the week before a competition. */
import { peakDayOn as dayOn } from '../../../../domain/peak-week.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { type App, app, asTrainee } from '../../state.ts'

export const peakWeek = reading((_: App) =>
  asTrainee((email) =>
    sb.from('peak_week_plans').select('peak_week_start,stage_date,days').eq('client_email', email).maybeOne(),
  ),
)

export const isPeaking = (): boolean => app.clientData?.goal === 'peak_week'

export const loadPeakWeekClient = async (): Promise<unknown> => isPeaking() && peakWeek.load(app)

/** Returns the plan's entry for a day, with its index from 0 to 6. Null if there is none. */
export const peakDayOn = (date: string): ReturnType<typeof dayOn> =>
  isPeaking() ? dayOn(date, peakWeek.of(app)) : null
