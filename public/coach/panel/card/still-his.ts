/**
 * Is the open trainee still where his card was opened? On another tab, or by another hand, he may have got a new address
 * or another coach, or may have been removed. Then nothing arrives that is saved here, and what is read anew is empty.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { sb } from '../../../backend.ts'
import { press } from '../../../ui/button.ts'
import { changed } from '../../../ui/draw.ts'
import { recordOf } from '../../../ui/sections.ts'
import type { Card } from '../../card.ts'
import { loadClients } from '../../list/trainees/trainees.ts'
import { panel, traineeOf } from '../../state.ts'
import { selectClient } from './select-client.ts'

/** `now`: the address under which he stands in the list, if he does. */
const leftOn = recordOf((_card: Card): { isGone: boolean; now?: string } => ({ isGone: false }))

export async function isStillHis(card: Card): Promise<boolean> {
  const { name, created_at } = card.trainee
  const { data, error } = await sb.from('clients').select('email').eq('email', card.email)
  if (error || data.length) return true
  await loadClients()
  if (panel.clientsLoadError || traineeOf(card.email)) return true
  const same = panel.clients.filter((other) => other.created_at === created_at && other.name === name)
  Object.assign(leftOn(card), { isGone: true, now: same.length === 1 ? same[0]!.email : undefined })
  changed()
  return false
}

export function leftNote(card: Card): TemplateResult | typeof nothing {
  const { isGone, now } = leftOn(card)
  if (!isGone) return nothing
  return html`
    <p class="left-note row wrap" role="alert">
      <span class="grow">${
        now
          ? html`⚠️ כתובת המייל של המתאמן השתנתה ל־<bdi dir="ltr">${now}</bdi>. מה שיישמר בכרטיס הזה לא יגיע אליו.`
          : '⚠️ המתאמן כבר לא ברשימה שלך. מה שיישמר בכרטיס הזה לא יגיע אליו.'
      }</span>
      ${now ? html`<button class="button main" @click=${press(() => selectClient(now))}>פתח כרטיס</button>` : nothing}
    </p>`
}
