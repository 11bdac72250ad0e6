/** The icon for AI credits, shown beside every amount. */
import { html } from 'lit-html'
import './coin.css'

export const coin = html`<i class="credit-coin" dir="ltr" aria-hidden="true">ZV</i>`
