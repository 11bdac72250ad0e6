/** Fields and data shared by the forms for class types, the weekly template and single classes. */
import type { TemplateResult } from 'lit-html'
import { reading } from '../../../rows/reading.ts'
import { numberField, timeField } from '../../../ui/field.ts'
import { askTimetable, askTypes, type ClassType } from '../classes.ts'

/** Loaded each time their window is opened. */
export const classTypes = reading((_of: object) => askTypes())
export const timetable = reading((_of: object) => askTimetable())

/** Returns an error if the value is below `least`. Empty fields and zero are valid: they mean the default. */
export const tooFew = (value: number | null, least: number): string | null =>
  value !== null && value < least && value !== 0 ? `לפחות ${least}` : null

interface Seats {
  value: number | null
  placeholder?: string
  input(value: number | null): void
}

export const seatsField = ({ value, placeholder = 'תפוסה', input }: Seats): TemplateResult =>
  numberField({ label: 'תפוסה', value, placeholder, whole: true, min: 1, error: tooFew(value, 1), input })

export const startField = (value: string, change: (value: string) => void): TemplateResult =>
  timeField({ label: 'שעה', value, change })

export const typeChoices = (types: readonly ClassType[]): (readonly [id: number, name: string])[] =>
  types.map(({ id, name }) => [id, name] as const)

/** The error when no row was stored. */
export const NO_STUDIO_ACCESS = 'אין הרשאה'
