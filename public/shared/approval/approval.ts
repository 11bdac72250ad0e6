/** Tells people who wait for the platform owner's approval how far they are, and lets them send the owner a message. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { chatLink } from '../../../domain/phone.ts'
import { settings } from '../../settings.ts'
import { checkIcon } from '../../ui/icons.ts'
import './approval.css'

/** `done` names the step that the person has completed. */
export const awaitsApproval = (done: string): TemplateResult => html`
  <ol class="approval-steps">
    <li class="done"><span class="mark">${checkIcon}</span>${done}</li>
    <li><span class="mark">2</span>אישור מנהל והפעלת גישה</li>
  </ol>
  ${
    settings.supportPhone
      ? html`<a class="button tall approval-chat" href=${chatLink(settings.supportPhone)} target="_blank" rel="noopener">שלח הודעה לאישור מהיר</a>`
      : nothing
  }`
