/** Lets people correct their application for a plan without a coach while it waits for the owner's answer. */
import { html, type TemplateResult } from 'lit-html'
import { sb } from '../../../backend.ts'
import { succeeded } from '../../../rows/answers.ts'
import { type Application, applicationForm, applicationOf } from '../../../shared/self-serve/application.ts'
import { toast } from '../../../ui/toast.ts'
import type { Trainee } from '../../state.ts'

/** Kept apart from the row, because that reloads every half minute. */
const draft = { application: null as Application | null }

/** `leave` gets the corrected row, or the earlier one if the person changes nothing. */
export function correction(request: Trainee, leave: (request: Trainee) => void): TemplateResult {
  draft.application ??= applicationOf(request)
  const close = (shown: Trainee) => {
    draft.application = null
    leave(shown)
  }
  const sent = async () => {
    const answer = await sb.from('clients').select().eq('email', request.email).one()
    if (!succeeded(answer)) return
    close(answer.data)
    toast('הבקשה עודכנה ✓')
  }
  return html`
    ${applicationForm(draft.application, { isKnown: true, button: 'שליחת התיקון', sent })}
    <button class="button bare" @click=${() => close(request)}>ביטול</button>`
}
