/** The field for the deputy who looks after a trainee. It is saved when a deputy is chosen, not with the form. */
import type { TemplateResult } from 'lit-html'
import type { Tables } from '../../../backend/client/client.ts'
import { sb } from '../../backend.ts'
import { lastChoice, SELECT_DELAY } from '../../rows/last-choice.ts'
import { selectField } from '../../ui/field.ts'
import { toast } from '../../ui/toast.ts'

type Deputy = Pick<Tables['coach_deputies']['row'], 'deputy_email' | 'note'>

interface Page {
  requireChange(email: string): boolean
  isStored(email: string, deputy: string | null): void
}

/**
 * Returns the function that renders the field. A page calls this once. Choosing another deputy ends the previous
 * deputy's access to the trainee and share of the income.
 */
export function treatingDeputyField({ requireChange, isStored }: Page) {
  const choice = lastChoice(async function setClientDeputy(email, deputy: string | null) {
    if (!requireChange(email)) return
    const answer = await sb.rpc('set_treating_deputy', { p_client: email, p_deputy: deputy })
    if (answer.error) return toast(`שגיאה: ${answer.error.message}`, 'err')
    isStored(email, deputy)
    toast(deputy ? 'הוצמד לסגן ✓' : 'ההצמדה הוסרה')
  }, SELECT_DELAY)
  return (email: string, deputies: readonly Deputy[], stored: string | null): TemplateResult =>
    selectField({
      label: 'סגן מטפל',
      name: 'e-deputy',
      value: choice.shown(email, stored),
      choices: [
        [null, '— אין —'],
        ...deputies.map(({ deputy_email, note }) => [deputy_email, note || deputy_email] as const),
      ],
      hint: 'הסגן יראה רק את המתאמנים שהוצמדו אליו',
      change: (deputy) => choice.choose(email, deputy),
    })
}
