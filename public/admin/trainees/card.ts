/** A trainee on the console: who he is, and whose. */
import { html, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../backend/client/client.ts'
import { sb } from '../../backend.ts'
import { reading } from '../../session/reading.ts'
import { date } from '../../ui/dates.ts'
import { recordOf } from '../../ui/sections.ts'
import { coachList, nameOf } from '../people.ts'

interface Opening {
  email: string
}

const row = reading(({ email }: Opening) => sb.from('clients').select().eq('email', email).one())

/** His row is read anew at each opening. */
const openingOf = recordOf((_opening: object): { of: Opening | null } => ({ of: null }))

export function traineeCard(email: string, opening: object): unknown {
  const record = openingOf(opening)
  if (!record.of) {
    record.of = { email }
    void row.load(record.of)
  }
  return row.view(record.of, 'הכרטיס לא נטען', view, 6)
}

function view(trainee: Tables['clients']['row']): TemplateResult {
  const coach = coachList().find(({ email }) => email === trainee.coach_email)
  return html`
    <div class="stack">
      <header><h1><bdi>${nameOf(trainee)}</bdi></h1><p class="quiet"><bdi dir="ltr">${trainee.email}</bdi></p></header>
      <dl class="facts card">
        <div><dt>מאמן</dt><dd>${coach ? html`<bdi>${nameOf(coach)}</bdi>` : 'ללא מאמן'}</dd></div>
        <div><dt>סוג מנוי</dt><dd>${trainee.plan_type || '—'}</dd></div>
        <div><dt>תקופה</dt><dd>${trainee.coaching_start ? date(trainee.coaching_start) : '—'} – ${trainee.coaching_end ? date(trainee.coaching_end) : '—'}</dd></div>
        <div><dt>טלפון</dt><dd><bdi dir="ltr">${trainee.phone || '—'}</bdi></dd></div>
      </dl>
    </div>`
}
