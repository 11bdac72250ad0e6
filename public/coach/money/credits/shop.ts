/** The shop for AI credits. The coach pays outside the system, and the platform's owner then approves the request. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { CREDIT_PACKS, type CreditPack, creditsText } from '../../../../domain/credits.ts'
import { number } from '../../../../domain/numbers.ts'
import { sb } from '../../../backend.ts'
import { once, storedBefore } from '../../../rows/once.ts'
import { coin } from '../../../shared/credits/coin.ts'
import { wallet } from '../../../shared/credits/wallet.ts'
import { supportLink } from '../../../shared/support-link.ts'
import { press } from '../../../ui/button.ts'
import { update } from '../../../ui/draw.ts'
import { inShekels } from '../../../ui/numbers.ts'
import { recordOf } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import { panel } from '../../state.ts'

/** One opening of the shop. */
interface Opening {
  /**
   * Handed to setTimeout as a bare function after a request was sent, so an implementation must
   * not rely on `this`.
   */
  close(): unknown
}

/**
 * The state goes from choosing to sending, and then to sent or failed. After failed, another press
 * sends again, and picking a pack goes back to choosing. Nothing leads out of sent.
 */
interface Shop {
  chosen: CreditPack | null
  state: 'choosing' | 'sending' | 'failed' | 'sent'
}

const shopOf = recordOf((_opening: Opening): Shop => ({ chosen: null, state: 'choosing' }))

export function shopView(opening: Opening): TemplateResult {
  const shop = shopOf(opening)
  const { chosen, state } = shop
  // The balance is compared with null and not tested for truth, because a balance of 0 must show
  // as a number and not as the dash.
  return html`
    <p class="row">${coin} <span>היתרה שלך: <b class="num">${wallet.balance === null ? '—' : number(wallet.balance)}</b></span></p>
    <div class="credits-packs" role="group" aria-label="חבילות">${CREDIT_PACKS.map((pack) => packButton(shop, pack))}</div>
    ${chosen ? payment(chosen) : html`<p class="quiet">בוחרים חבילה, משלמים בביט ומבקשים אישור. הטוקנים נכנסים ליתרה אחרי שמנהל המערכת מאשר.</p>`}
    <footer class="buttons">
      <button
        type="button" class="button main" aria-disabled=${!chosen || state === 'sending' || state === 'sent'}
        @click=${press(() => submitTokenRequest(opening))}
      >${chosen ? words[state] : 'בחר חבילה'}</button>
    </footer>`
}

/**
 * The button's label for each state, used only once a pack is chosen. The Record type makes the
 * compiler demand a label for any state added to Shop.
 */
const words: Readonly<Record<Shop['state'], string>> = {
  choosing: '✓ שלחתי בביט — בקש אישור',
  sending: 'שולח...',
  failed: 'שגיאה — נסה שוב',
  sent: '✅ הבקשה נשלחה! האדמין יאשר בקרוב',
}

/**
 * The pack is marked as pressed by object identity, so `chosen` must be an object out of
 * CREDIT_PACKS itself, never a copy. As an example of the small print, 100 tokens for 50 ₪ would
 * show 0.50 ₪ per token.
 */
const packButton = (shop: Shop, pack: CreditPack) => html`
  <button type="button" class="item pick" aria-pressed=${shop.chosen === pack} @click=${() => selectPack(shop, pack)}>
    <span class="text"><b class="num">${number(pack.tokens)}</b><small>${(pack.price / pack.tokens).toFixed(2)} ₪ לטוקן</small></span>
    ${pack.isPopular ? html`<span class="chip gold">פופולרי</span>` : nothing}
    <b class="num">${inShekels(pack.price)}</b>
  </button>`

const payment = ({ price }: CreditPack) => html`
  <div class="row wrap" role="status">
    <span class="grow">לתשלום בביט: <b class="num">${inShekels(price)}</b></span>
    ${supportLink('לאן משלמים?', 'button small')}
  </div>`

/** Chooses a pack, unless a request was already sent. */
function selectPack(shop: Shop, pack: CreditPack): void {
  // The payment text shows the price of `chosen`. Changing it now would show a sum that differs
  // from the request that is on its way or stored.
  if (shop.state === 'sending' || shop.state === 'sent') return
  update(shop, { chosen: pack, state: 'choosing' } satisfies Shop)
}

/** How long the confirmation is shown before the shop closes, in ms. */
const MOMENT = 2500

async function submitTokenRequest(opening: Opening): Promise<void> {
  const shop = shopOf(opening)
  const { tokens, price } = shop.chosen!
  // Set before the await, so that selectPack refuses another pack while the request runs.
  update(shop, { state: 'sending' })
  const request = { coach_email: panel.coachEmail, coach_name: panel.coachName, tokens, price }
  const answer = await once(sb.from('token_requests').insert(request).returning('tokens'))
  const sentBefore = storedBefore(answer)
  // The rows of this insert or, failing those, the rows that an earlier press had stored. With
  // neither, the request counts as failed and the coach can press again.
  const sent = (answer.data ?? sentBefore)?.[0]
  if (!sent) return update(shop, { state: 'failed' })
  if (sentBefore)
    toast(`הבקשה ל-${creditsText(sent.tokens)} נשלחה כבר בלחיצה הקודמת. לא נשלחה עוד אחת.`, 'info', {
      seconds: 10,
    })
  // The stored request may be for another pack than the one chosen now. Say the answer to a
  // request for 100 tokens got lost and the coach then chose 200: if the row stored before says
  // 100, the shop goes back to the pack of 100, so that the sum to pay matches the request.
  update(shop, { state: 'sent', chosen: CREDIT_PACKS.find((pack) => pack.tokens === sent.tokens)! })
  setTimeout(opening.close, MOMENT)
}
