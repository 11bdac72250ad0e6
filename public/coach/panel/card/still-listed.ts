/**
 * Checks whether the open card's trainee is still on the coach's list. In another tab, or by somebody else, the trainee
 * may have been removed, or given a new address or another coach. Then nothing saved on the card reaches them, and
 * reloaded data is empty.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { nameOf, shownName } from '../../../../domain/address.ts'
import { sb } from '../../../backend.ts'
import { dataOf, deletionLines, type Notice } from '../../../shared/bell/notice.ts'
import { press } from '../../../ui/button.ts'
import { changed } from '../../../ui/draw.ts'
import { recordOf } from '../../../ui/sections.ts'
import type { Card } from '../../card.ts'
import { selectClient } from '../../select-client.ts'
import { panel, traineeOf } from '../../state.ts'
import { loadClients } from '../../trainees.ts'

interface Left {
  isGone: boolean
  /** The trainee's new address, if they are still on the list. */
  now?: string
  /** The notice about the deleted account, if that is why the trainee is gone. */
  deletion?: Pick<Notice, 'data'>
}

const leftOn = recordOf((_card: Card): Left => ({ isGone: false }))

export async function isStillListed(card: Card): Promise<boolean> {
  const { name, created_at } = card.trainee
  const { data, error } = await sb.from('clients').select('email').eq('email', card.email)
  if (error || data.length) return true
  await loadClients()
  if (panel.clientsLoadError || traineeOf(card.email)) return true
  const same = panel.clients.filter((other) => other.created_at === created_at && other.name === name)
  const now = same.length === 1 ? same[0]!.email : undefined
  Object.assign(leftOn(card), { isGone: true, now, deletion: now ? undefined : await deletionOf(card) })
  changed()
  return false
}

/**
 * Returns the notice about the deletion of the trainee's account. Undefined if the trainee has left in another way. It has
 * only the name, so it must be newer than the row that the card shows.
 */
async function deletionOf({ trainee }: Card): Promise<Left['deletion']> {
  const about = sb.from('coach_notifications').select('data').eq('client_name', shownName(trainee))
  const { data } = await about
    .eq('coach_email', panel.coachEmail)
    .gt('created_at', trainee.updated_at)
    .order('created_at', 'desc')
    .limit(10)
  return data?.find((notice) => dataOf(notice).kind === 'account_deleted')
}

/** Replaces the card of a trainee whose account was deleted: nothing is left to show, and nothing can be saved. */
export function deletedCard(card: Card): TemplateResult | null {
  const { deletion } = leftOn(card)
  if (!deletion) return null
  const [what, open] = deletionLines(dataOf(deletion))
  return html`
    <section id="deleted" class="card stack" role="alert">
      <h2><bdi>${nameOf(card.trainee)}</bdi></h2>
      <p><b>${what}</b></p>
      ${open ? html`<p>${open}</p>` : nothing}
      <p class="quiet">כל מה שנשמר עליו נמחק, גם התשלומים והקבלות.</p>
    </section>`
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
