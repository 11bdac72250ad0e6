/** Lets the trainee invite a friend with a personal code. Both get what the coach has promised. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { chatLink } from '../../../../domain/phone.ts'
import { traineeCode } from '../../../../domain/referrals.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { ownCode } from '../../../shared/referral/own-code.ts'
import { press } from '../../../ui/button.ts'
import { copyText } from '../../../ui/copy.ts'
import { foldCard } from '../../../ui/fold.ts'
import { toast } from '../../../ui/toast.ts'
import { isReferring, myCoach } from '../../coach.ts'
import type { AppSection } from '../../parts.ts'
import { app, asTrainee } from '../../state.ts'

/**
 * Keyed by `app`, not by a day, so the code is kept while the page stays open. `ownCode` gets
 * three steps: read the stored code, make one from the email, and write it.
 */
const code = reading((_app: typeof app) =>
  ownCode({
    read: () =>
      asTrainee((email) => sb.from('clients').select('referral_code').eq('email', email).maybeOne()),
    // The `isNull` filter keeps a code that was stored in the meantime from being overwritten. The
    // returned emails show whether a row was changed: an empty list means that none was.
    write: (referral_code) =>
      asTrainee((email) =>
        sb
          .from('clients')
          .update({ referral_code })
          .eq('email', email)
          .isNull('referral_code')
          .returning('email'),
      ),
    make: () => traineeCode(app.currentEmail),
  }),
)

export const referralCard: AppSection = {
  id: 'referral-card',
  // Loading begins only if the coach rewards referrals. The comparison with `null` is strict:
  // `undefined`, as before loading, still reaches `code.view`, which can then show its own state.
  view() {
    if (!isReferring()) return null
    code.begin(app)
    if (code.of(app) === null) return nothing
    return foldCard({
      id: 'referral-card',
      icon: '🎁',
      title: 'הזמן חבר — ושניכם מרוויחים',
      body: () => code.view(app, 'הקוד שלך לא נטען', (own) => own && view(own), 3),
    })
  },
}

/**
 * `||` instead of `??`, so a reward of only spaces, which `trim` empties, also gets the general
 * wording.
 */
const reward = (): string => myCoach()?.referral_reward?.trim() || 'מתנה מהמאמן'

const view = (own: string): TemplateResult => html`
    <p>שתף את הקוד האישי שלך. חבר שיצטרף — שניכם מקבלים: <b><bdi>${reward()}</bdi></b></p>
    <button class="button tall" @click=${press(() => copyReferralCode(own))}>
      <span><small class="quiet">הקוד שלי (לחץ להעתקה)</small><br><b class="num big" dir="ltr">${own}</b></span>
    </button>
    <button class="button main" @click=${() => shareReferral(own)}>📲 שתף בוואטסאפ</button>`

async function copyReferralCode(own: string): Promise<void> {
  // If copying fails, the toast shows the code itself, so the trainee can still read it.
  toast((await copyText(own)) ? 'הקוד הועתק ✓' : own)
}

function shareReferral(own: string): void {
  const text = `היי! אני מתאמן/ת בליווי אישי והתוצאות מדברות 💪 בוא/י להצטרף — תגיד/י שהקוד שלי הוא ${own} ושנינו נקבל ${reward()}! 🎁`
  // `share` also rejects when the trainee closes the share sheet, so the rejection is ignored.
  // Browsers without it open a chat link.
  if (navigator.share) navigator.share({ text }).catch(() => {})
  else open(chatLink('', text), '_blank', 'noopener')
}
