/** Fields that change the plan. Whoever may only read it sees what is written there, and no buttons. */
import { html, type TemplateResult } from 'lit-html'
import { mayEdit } from '../edit-rights.ts'

export const editable = (content: unknown, look = ''): TemplateResult =>
  html`<fieldset class=${look} ?disabled=${!mayEdit()}>${content}</fieldset>`
