/** Which of the coach's deputies looks after the trainee. Saved with the choice, apart from the rest of the form. */
import { nothing } from 'lit-html'
import { sb } from '../../../backend.ts'
import { changed } from '../../../ui/draw.ts'
import { selectField } from '../../../ui/field.ts'
import { toast } from '../../../ui/toast.ts'
import type { Card } from '../../card.ts'
import { requireChange, succeeded } from '../../edit-rights.ts'
import { panel } from '../../state.ts'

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

async function setClientDeputy({ email }: Card, deputy: string | null): Promise<void> {
  if (requireChange(email) && (await assign(email, deputy))) {
    panel.clientDeputyMap.set(email, deputy ? [deputy] : [])
    toast(deputy ? 'הוצמד לסגן ✓' : 'ההצמדה הוסרה')
  }
  changed()
}

/** One deputy, or none. The new one sees the trainee before the former one no longer does. */
async function assign(client_email: string, deputy_email: string | null): Promise<boolean> {
  const senior_email = panel.coachEmail
  const links = sb.from('client_deputies')
  const former = links.delete().eq('client_email', client_email).eq('senior_email', senior_email)
  if (!deputy_email) return succeeded(await former)
  const link = { client_email, deputy_email, senior_email }
  return (
    succeeded(await links.upsert(link, ['client_email', 'deputy_email'])) &&
    succeeded(await former.neq('deputy_email', deputy_email))
  )
}
