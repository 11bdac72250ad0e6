/** A link to a chat with the platform's support. Renders nothing if the installation has no phone number for it. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { chatLink } from '../../domain/phone.ts'
import { settings } from '../settings.ts'

export const supportLink = (text = 'כתוב לנו', look = ''): TemplateResult | typeof nothing =>
  settings.supportPhone
    ? html`<a class=${look || nothing} href=${chatLink(settings.supportPhone)} target="_blank" rel="noopener">${text}</a>`
    : nothing
