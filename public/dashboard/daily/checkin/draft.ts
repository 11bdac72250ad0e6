/**
 * What he has filled in so far. The device keeps it until the check-in is stored: choosing photos, or opening the
 * messaging app, can end the page on a phone.
 */
import { addDays, todayStr } from '../../../../domain/calendar.ts'
import { mondayOf } from '../../../../domain/week.ts'
import { remember, remembered } from '../../../device/memory.ts'
import { recordOf } from '../../../ui/sections.ts'
import { app, type Today } from '../../state.ts'

interface Filled {
  energy_level: number
  sleep_quality: number
  motivation: number
  adherence: number
  weight: number | null
  notes: string
}

interface Kept extends Partial<Filled> {
  week?: string | null
  /** When he last filled something in. */
  day?: string
  /** On its way: its row may have been stored, and what follows a row not. */
  isUnfinished?: boolean
}

const empty: Filled = {
  energy_level: 5,
  sleep_quality: 5,
  motivation: 5,
  adherence: 5,
  weight: null,
  notes: '',
}

export interface Draft extends Filled {
  photos: readonly File[]
  /** The Monday of the week in which the trainee began it. Null: nothing was filled in yet. */
  week: string | null
}

export const draftOf = recordOf((_today: Today): Draft => {
  const { day, week, isUnfinished: _, ...filled } = kept()
  if (!day || !isOfThisWeek(day)) return { ...empty, photos: [], week: null }
  return { ...empty, ...filled, photos: [], week: week ?? mondayOf(day) }
})

/** The week that it counts for. One that was begun on Sunday night may be sent after midnight. */
export const weekOf = ({ week }: Draft): string => week ?? mondayOf()

/** Last week's was sent, and this week's is still to come. */
export const beginAgain = (today: Today): unknown =>
  Object.assign(draftOf(today), empty, { photos: [], week: null })

/** What was typed late on Sunday is still good on Monday; last week's weight is not. */
const isOfThisWeek = (day: string): boolean => day >= addDays(todayStr(), -1) || mondayOf(day) === mondayOf()

export function fill(draft: Draft, change: Partial<Filled>): void {
  Object.assign(draft, change, { week: weekOf(draft) })
  const { photos: _, ...filled } = draft
  keep({ ...filled, day: todayStr(), isUnfinished: isUnfinished() })
}

export const markUnfinished = (isUnfinished: boolean): void => keep({ ...kept(), isUnfinished })
export const isUnfinished = (): boolean => !!kept().isUnfinished
export const forgetDraft = (): void => remember(key(), null)

/** It ends in his address, so that it moves along when that is corrected. */
const key = (): string => `zv_checkin_${app.currentEmail}`

const keep = (draft: Kept): void => remember(key(), JSON.stringify(draft))

function kept(): Kept {
  try {
    return JSON.parse(remembered(key()) ?? '{}')
  } catch {
    return {}
  }
}
