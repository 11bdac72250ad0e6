/** The page `/ui/`: shows the parts, in the accent colour that is pressed. Development only. */
import { html } from 'lit-html'
import { draw, drawnBy } from '../draw.ts'
import { fields } from './fields.ts'
import { money } from './money.ts'
import { parts } from './parts.ts'
import { studio } from './studio.ts'
import { windows } from './windows.ts'

/**
 * Draws the accent row and five groups of examples. The row is a template made once, while the
 * groups are called again on each draw.
 */
const accents = ['#ff6b00', '#22c55e', '#3b82f6', '#e11d48', '#1e3a8a', '#fde047']

/**
 * Sets `--accent` on the root element, so styles that read the variable change without a redraw.
 */
const accentButton = (accent: string) => html`
  <button
    class="button icon" aria-label=${`צבע ${accent}`} style=${`background: ${accent}`}
    @click=${() => document.documentElement.style.setProperty('--accent', accent)}
  ></button>`

const accentRow = html`
  <div class="page row wrap" role="group" aria-label="צבע המאמן">${accents.map(accentButton)}</div>`

drawnBy(() => draw('page', [accentRow, parts(), fields(), windows(), money(), studio()]))
