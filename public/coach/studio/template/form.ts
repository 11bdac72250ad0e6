/** What the forms for class types, the weekly template and single classes share. */
import type { TemplateResult } from 'lit-html'
import { reading } from '../../../rows/reading.ts'
import { numberField, timeField } from '../../../ui/field.ts'
import { askTimetable, askTypes, type ClassType } from '../classes.ts'

/** Read for each opening of their window. */
export const classTypes = reading((_of: object) => askTypes())
export const timetable = reading((_of: object) => askTimetable())

/** Below the least: null is empty, and takes its usual value. */
export const tooFew = (value: number | null, least: number): string | null =>
  value !== null && value < least && value !== 0 ? `לפחות ${least}` : null

interface Places {
  value: number | null
  placeholder?: string
  input(value: number | null): void
}

export const placesField = ({ value, placeholder = 'תפוסה', input }: Places): TemplateResult =>
  numberField({ label: 'תפוסה', value, placeholder, whole: true, min: 1, error: tooFew(value, 1), input })

export const startField = (value: string, change: (value: string) => void): TemplateResult =>
  timeField({ label: 'שעה', value, change })

export const typeChoices = (types: readonly ClassType[]): (readonly [id: number, name: string])[] =>
  types.map(({ id, name }) => [id, name] as const)

/** Why no row was stored. */
export const NO_STUDIO_ACCESS = 'אין הרשאה'
