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
  /** He has begun: something of it was typed before. */
  isBegun: boolean
}

export const draftOf = recordOf((_today: Today): Draft => {
  const { day, isUnfinished: _, ...filled } = kept()
  const isBegun = !!day && isOfThisWeek(day)
  return { ...empty, ...(isBegun && filled), photos: [], isBegun }
})

/** What was typed late on Sunday is still good on Monday; last week's weight is not. */
const isOfThisWeek = (day: string): boolean => day >= addDays(todayStr(), -1) || mondayOf(day) === mondayOf()

export function fill(draft: Draft, change: Partial<Filled>): void {
  Object.assign(draft, change)
  const { photos: _, isBegun: __, ...filled } = draft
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
