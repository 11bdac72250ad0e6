/** Fields shared by the forms for class types, the weekly template and single classes. */
import type { TemplateResult } from 'lit-html'
import { update } from '../../../ui/draw.ts'
import { bindInput, numberField } from '../../../ui/field.ts'

/** Returns an error if the value is below `least`. Empty fields and zero are valid: they mean the default. */
export const tooFew = (value: number | null, least: number): string | null =>
  value !== null && value < least && value !== 0 ? `לפחות ${least}` : null

export const seatsField = (form: { seats: number | null }, placeholder = 'תפוסה'): TemplateResult =>
  numberField({
    label: 'תפוסה',
    placeholder,
    whole: true,
    min: 1,
    error: tooFew(form.seats, 1),
    ...bindInput(form, 'seats', (change) => update(form, change)),
  })
