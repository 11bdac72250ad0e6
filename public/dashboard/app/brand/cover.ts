/** Renders the coach's cover picture behind the whole page, darkened so that all text stays readable. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { styleMap } from 'lit-html/directives/style-map.js'
import { branding } from './brand.ts'
import './cover.css'

/** Escapes an address for a quoted CSS `url()`. */
const quoted = (address: string): string => `"${address.replace(/["\\\n]/g, (mark) => `\\${mark}`)}"`

export const cover = (): TemplateResult | typeof nothing =>
  branding.cover
    ? html`<div id="dashboard-cover" style=${styleMap({ '--picture': `url(${quoted(branding.cover)})` })}></div>`
    : nothing
