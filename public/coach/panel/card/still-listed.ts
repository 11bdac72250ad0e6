/**
 * Checks whether the open card's trainee is still on the coach's list. In another tab, or by somebody else, the trainee
 * may have been removed, or given a new address or another coach. Then nothing saved on the card reaches them, and
 * reloaded data is empty.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { sb } from '../../../backend.ts'
import { press } from '../../../ui/button.ts'
import { changed } from '../../../ui/draw.ts'
import { recordOf } from '../../../ui/sections.ts'
import type { Card } from '../../card.ts'
import { selectClient } from '../../select-client.ts'
import { panel, traineeOf } from '../../state.ts'
import { loadClients } from '../../trainees.ts'

/** `now` is the trainee's new address, if they are still on the list. */
const leftOn = recordOf((_card: Card): { isGone: boolean; now?: string } => ({ isGone: false }))

export async function isStillListed(card: Card): Promise<boolean> {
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

export function notListedWarning(card: Card): TemplateResult | typeof nothing {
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
