/** His coach's picture behind the whole page, under a veil that leaves everything readable. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { styleMap } from 'lit-html/directives/style-map.js'
import { branding } from './brand.ts'
import './cover.css'

/** As a quoted address of a style, which ends at no mark of its own. */
const quoted = (address: string): string => `"${address.replace(/["\\\n]/g, (mark) => `\\${mark}`)}"`

export const cover = (): TemplateResult | typeof nothing =>
  branding.cover
    ? html`<div id="dashboard-cover" style=${styleMap({ '--picture': `url(${quoted(branding.cover)})` })}></div>`
    : nothing
