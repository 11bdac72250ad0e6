/** Which of the coach's deputies looks after the trainee. Saved with the choice, apart from the rest of the form. */
import { nothing } from 'lit-html'
import { sb } from '../../backend.ts'
import { selectField } from '../../ui/field.ts'
import { toast } from '../../ui/toast.ts'
import type { Card } from '../card/card.ts'
import { renderMain } from '../card/render-main.ts'
import { requireEdit } from '../edit-rights.ts'
import { panel } from '../state.ts'

export function treatingDeputy(card: Card): unknown {
  const deputies = panel.myDeputies.filter(({ active }) => active)
  if (card.isDeputy || !deputies.length) return nothing
  return selectField({
    label: 'סגן מטפל',
    name: 'e-deputy',
    value: panel.clientDeputyMap.get(card.email)?.[0] ?? null,
    choices: [
      [null, '— אין —'],
      ...deputies.map(({ deputy_email, note }) => [deputy_email, note || deputy_email] as const),
    ],
    hint: 'הסגן יראה רק את המתאמנים שהוצמדו אליו',
    change: (deputy) => setClientDeputy(card, deputy),
  })
}

/** One deputy, or none. The new one sees the trainee before the former one no longer does. */
async function setClientDeputy({ email }: Card, deputy: string | null): Promise<void> {
  if (requireEdit()) {
    const senior = panel.coachEmail
    const shown = deputy
      ? await sb
          .from('client_deputies')
          .upsert({ client_email: email, deputy_email: deputy, senior_email: senior }, [
            'client_email',
            'deputy_email',
          ])
      : null
    const others = sb.from('client_deputies').delete().eq('client_email', email).eq('senior_email', senior)
    const { error } = shown?.error ? shown : await (deputy ? others.neq('deputy_email', deputy) : others)
    if (error) {
      toast(`שגיאה: ${error.message}`, 'err')
    } else {
      panel.clientDeputyMap.set(email, deputy ? [deputy] : [])
      toast(deputy ? 'הוצמד לסגן ✓' : 'ההצמדה הוסרה')
    }
  }
  renderMain()
}
