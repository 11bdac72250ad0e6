/** The mark of AI credits, beside every amount of them. */
import { html } from 'lit-html'
import './coin.css'

export const coin = html`<i class="credit-coin" dir="ltr" aria-hidden="true">ZV</i>`
