/** The check-in form's draft. The device keeps it, because choosing photos can close the page on a phone. */
import { addDays, currentDay } from '../../../../domain/calendar.ts'
import { checkinWeek, mondayOf } from '../../../../domain/week.ts'
import { parsed, remember, remembered } from '../../../device/memory.ts'
import { recordOf } from '../../../ui/sections.ts'
import { app, type Today } from '../../state.ts'

const empty = {
  energy_level: 5,
  sleep_quality: 5,
  motivation: 5,
  adherence: 5,
  weight: null as number | null,
  notes: '',
}
type Filled = typeof empty

/** The draft as the device keeps it. `day`: the date of the last change. */
type Kept = Partial<Omit<Draft, 'photos'> & { day: string }>

export interface Draft extends Filled {
  photos: readonly File[]
  /** The Monday of the week in which the trainee started the form. Null while nothing is filled in. */
  week: string | null
}

/** The chosen photos. The device can't keep them, but they stay in the form when a new day begins on an open page. */
let chosenPhotos: readonly File[] = []

export const draftOf = recordOf((_today: Today): Draft => {
  const { day, week, ...filled } = parsed<Kept>(remembered(key())) ?? {}
  if (!day) return { ...empty, photos: [], week: null }
  const draft = { ...empty, ...filled, photos: chosenPhotos, week: week ?? mondayOf(day) }
  return isOfThisWeek(day) ? draft : { ...draft, weight: null }
})

/** The Monday of the week that the check-in counts for. */
export const weekOf = ({ week }: Draft): string => checkinWeek(week)

/** Returns the draft's values for storage. */
export const filledIn = ({ photos, week, ...filled }: Draft) => ({
  ...filled,
  week_date: checkinWeek(week),
  weight: filled.weight && filled.weight > 0 ? filled.weight : null,
  notes: filled.notes.trim() || null,
})

/** Clears the form, here and on the device. */
export function forgetDraft(today: Today): void {
  remember(key(), null)
  chosenPhotos = []
  Object.assign(draftOf(today), empty, { photos: [], week: null })
}

/** Decides whether a kept weight is still current. One typed late on Sunday is still valid on Monday. */
const isOfThisWeek = (day: string): boolean =>
  day >= addDays(currentDay(), -1) || mondayOf(day) === mondayOf()

export function fill(draft: Draft, change: Partial<Omit<Draft, 'week'>>): void {
  Object.assign(draft, change, { week: weekOf(draft) })
  const { photos, ...filled } = draft
  chosenPhotos = photos
  keep({ ...filled, day: currentDay() })
}

/** Ends with the trainee's email, so that `session/address.ts` can move it when the email changes. */
const key = (): string => `zv_checkin_${app.currentEmail}`

const keep = (draft: Kept): void => remember(key(), JSON.stringify(draft))
