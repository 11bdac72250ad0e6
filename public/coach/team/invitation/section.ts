/** The lobby's invitations to become a senior coach's deputy. Neither coach gets any rights until this one accepts. */
import { html } from 'lit-html'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { sendProof } from '../../../session/proof.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import type { Section } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import { panel, team } from '../../state.ts'
import './invitation.css'

type Senior = NonNullable<ReturnType<typeof team.of>>['asking'][number]

export const invitationSection: Section<object> = {
  id: 'invitation',
  view() {
    const asking = team.of(panel)?.asking ?? []
    if (!asking.length) return null
    return html`<section id="invitation">${asking.map(invitation)}</section>`
  },
}

const invitation = (senior: Senior) => html`
  <h2>👥 הוזמנת להיות סגן של <bdi>${senior.name}</bdi></h2>
  <p class="quiet">תראה את המתאמנים שיוצגו לך ותציע להם תוכניות. ההתחשבנות ביניכם תופיע אצל שניכם.</p>
  <div class="buttons">
    <button class="button" @click=${press(() => decline(senior))}>דחה</button>
    <button class="button main" @click=${press(() => agree(senior))}>אשר</button>
  </div>`

async function agree({ email }: Senior): Promise<void> {
  const answer = await sb.rpc('agree_as_deputy', { p_senior: email })
  if (!succeeded(answer)) return
  if (answer.data === 'unproved') return prove()
  // The page starts again with the senior coach's trainees on the list.
  if (answer.data === 'agreed') return location.reload()
  toast('ההזמנה כבר בוטלה', 'err')
  await team.load(panel)
}

/** Offers a sign-in link by mail. A senior may know the coach's password, and could say yes in the coach's name. */
export async function prove(): Promise<void> {
  const text = `עוד צעד אחד
כדי שרק אתה תוכל לאשר, היכנס פעם אחת דרך קישור למייל ${panel.coachEmail}.
אין לך גישה למייל הזה? מנהל המערכת יכול להחליף אותו.`
  if (await ask(text, { yes: 'שלח קישור' })) await sendProof(panel.coachEmail)
}

async function decline({ email }: Senior): Promise<void> {
  if (!succeeded(await sb.rpc('decline_as_deputy', { p_senior: email }))) return
  toast('ההזמנה נדחתה')
  await team.load(panel)
}
