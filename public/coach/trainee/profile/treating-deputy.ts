/** Which of the coach's deputies looks after the trainee. Saved with the choice, apart from the rest of the form. */
import { nothing } from 'lit-html'
import { sb } from '../../../backend.ts'
import { lastChoice } from '../../../session/last-choice.ts'
import { selectField } from '../../../ui/field.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { requireChange } from '../../edit-rights.ts'
import { panel } from '../../state.ts'

export function treatingDeputy(card: Card): unknown {
  const deputies = panel.myDeputies.filter(({ active }) => active)
  if (card.isDeputy || !deputies.length) return nothing
  return selectField({
    label: 'סגן מטפל',
    name: 'e-deputy',
    value: choice.shown(card.email, panel.clientDeputyMap.get(card.email)?.[0] ?? null),
    choices: [
      [null, '— אין —'],
      ...deputies.map(({ deputy_email, note }) => [deputy_email, note || deputy_email] as const),
    ],
    hint: 'הסגן יראה רק את המתאמנים שהוצמדו אליו',
    change: (deputy) => choice.choose(card.email, deputy),
  })
}

/** The former one's view of the trainee and his share end with the new one's choice. */
const choice = lastChoice(async function setClientDeputy(email, deputy: string | null) {
  if (!requireChange(email)) return
  const answer = await sb.rpc('set_treating_deputy', { p_client: email, p_deputy: deputy })
  if (answer.error) return toast(`שגיאה: ${answer.error.message}`, 'err')
  panel.clientDeputyMap.set(email, deputy ? [deputy] : [])
  toast(deputy ? 'הוצמד לסגן ✓' : 'ההצמדה הוסרה')
})
