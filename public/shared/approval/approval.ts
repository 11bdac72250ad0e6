/** Tells people who wait for the platform owner's approval how far they are, and lets them send the owner a message. */
import { html, type TemplateResult } from 'lit-html'
import { checkIcon } from '../../ui/icons.ts'
import { supportLink } from '../support-link.ts'
import './approval.css'

/** `done` names the step that the person has completed. */
export const awaitsApproval = (done: string): TemplateResult => html`
  <ol class="approval-steps">
    <li class="row done"><span class="mark">${checkIcon}</span>${done}</li>
    <li class="row"><span class="mark">2</span>אישור מנהל והפעלת גישה</li>
  </ol>
  <p class="quiet">אחרי האישור תקבל מייל עם כפתור לדף הכניסה. שם מבקשים קישור כניסה.</p>
  ${supportLink('שלח הודעה לאישור מהיר', 'button tall approval-chat')}`
