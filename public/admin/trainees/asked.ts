/** Tells the owner that a coach only asks to train this person, and lets the owner agree for people who can't answer. */
import { html, type TemplateResult } from 'lit-html'
import { nameOf } from '../../../domain/address.ts'
import { sb } from '../../backend.ts'
import { ask } from '../../ui/ask.ts'
import { press } from '../../ui/button.ts'
import { toast } from '../../ui/toast.ts'
import { coachNamed } from '../find.ts'
import { type Card, type Row, traineeRow } from './opening.ts'

export const askedNotice = (card: Card, row: Row): TemplateResult => html`
  <section id="asked" class="card row">
    <p class="grow">⏳ <bdi>${coachOf(row)}</bdi> ביקש לאמן את <bdi>${nameOf(row)}</bdi>. השאלה מחכה באפליקציית המתאמנים.</p>
    <button class="button" @click=${press(() => agreeFor(card, row))}>אשר במקומו</button>
  </section>`

/**
 * Falls back to the address when no name is found. A row with `is_asked` is expected to have a
 * coach, which the `!` relies on.
 */
const coachOf = ({ coach_email }: Row): string => coachNamed(coach_email) ?? coach_email!

/**
 * Sends nothing until the owner confirms, because agreeing opens the trainee's past records to the
 * coach.
 */
async function agreeFor(card: Card, row: Row): Promise<void> {
  const question = `לאשר במקום ${nameOf(row)}?
${coachOf(row)} יראה את מה שנרשם כאן עד היום: אימונים, אוכל, משקלים, מדידות, כאבים ופציעות. אשר רק אחרי שדיברת איתו.`
  if (!(await ask(question, { yes: 'אשר' }))) return
  // Names the coach whom the owner was asked about. An answer without data means that the request
  // no longer stood, which is reported as a change and not as an error.
  const { data, error } = await sb.rpc('agree_for', { p_client: card.email, p_coach: row.coach_email! })
  if (error) toast(`שגיאה: ${error.message}`, 'err')
  else if (data) toast('אושר ✓')
  else toast('המצב השתנה בינתיים', 'info')
  // Reloads the row after each of the three outcomes, so the notice goes away once the request is
  // settled.
  void traineeRow.load(card)
}
