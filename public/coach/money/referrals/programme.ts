/** The settings of the coach's referral programme: whether trainees are rewarded for bringing a friend, and how. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../../backend/client/client.ts'
import { sb } from '../../../backend.ts'
import { refusal } from '../../../rows/answers.ts'
import { editing } from '../../../rows/editing.ts'
import { changePerson } from '../../../rows/latest.ts'
import { reading } from '../../../rows/reading.ts'
import { press } from '../../../ui/button.ts'
import { update } from '../../../ui/draw.ts'
import { bindChange, bindInput, switchField, textField } from '../../../ui/field.ts'
import { fold } from '../../../ui/fold.ts'
import type { Section } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import { watchUnsaved } from '../../../ui/unsaved.ts'
import { requireEdit } from '../../edit-rights.ts'
import { panel } from '../../state.ts'

/**
 * Lets a coach switch the referral programme on or off and describe the reward. The stored values
 * are read once for the panel, and a draft on top of them holds what the coach types. The form
 * draws from that draft, and saving checks it, sends the changes and shows any mistake under the
 * reward field. Since both are tied to the panel, the section ignores the lobby it is given.
 */
type Programme = Pick<Tables['coaches']['row'], 'referral_enabled' | 'referral_reward'>

/** Belongs to the panel, not to one opening of the lobby: unsaved changes stay while the coach looks at a card. */
const programme = reading((_: typeof panel) =>
  sb
    .from('coaches')
    .select('referral_enabled,referral_reward,updated_at')
    .eq('email', panel.coachEmail)
    .one(),
)
/**
 * `asStored` gives the form in which a draft would be saved: the reward is trimmed, and one made
 * only of spaces becomes null.
 */
const settings = editing(
  programme,
  ({ referral_enabled, referral_reward }): Programme => ({ referral_enabled, referral_reward }),
  { asStored: (typed) => ({ ...typed, referral_reward: typed.referral_reward?.trim() || null }) },
)
/**
 * Kept outside the draft, as it is never saved. It must outlive a redraw, because the form is
 * built anew each time.
 */
const shown = { mistake: null as string | null }
// The draft counts as unsaved only while a lobby is open, even though it is kept after the lobby
// closes.
watchUnsaved({ isUnsaved: () => !!panel.lobby && settings.isTyped(panel) })

export const referralSettings: Section<object> = {
  id: 'referral-settings',
  load: () => programme.load(panel),
  // Coaches without editing rights don't see the section at all.
  view: () =>
    panel.canEdit
      ? fold({
          id: 'referral-settings',
          icon: '🎁',
          title: html`חבר מביא חבר${settings.isTyped(panel) ? html` <span class="chip warn">לא נשמר</span>` : nothing}`,
          summary: programme.gist(panel, ({ referral_enabled }) => stateWord(referral_enabled)),
          body: () => programme.view(panel, 'ההגדרות לא נטענו', form),
        })
      : null,
}

const stateWord = (isOn: boolean | null): string => (isOn ? 'פעיל' : 'כבוי')

/**
 * Runs only as the renderer passed to `programme.view`, and relies on a draft being there by then.
 */
function form(): TemplateResult {
  const { typed } = settings.draft(panel)!
  const type = (change: Partial<Programme>) => {
    // Any edit removes the last mistake, since it was about values that have now changed.
    shown.mistake = null
    settings.type(panel, change)
  }
  return html`
    <form class="stack" novalidate @submit=${press(saveReferralSettings)}>
      <p class="quiet">מוצג למתאמנים רק כשמופעל</p>
      ${switchField({ label: stateWord(typed.referral_enabled), ...bindChange(typed, 'referral_enabled', type) })}
      ${textField({
        label: 'ההטבה לכל חבר שמצטרף',
        placeholder: 'למשל: חודש חינם / ₪100 הנחה בחידוש',
        maxLength: 200,
        error: shown.mistake,
        ...bindInput(typed, 'referral_reward', type),
      })}
      ${settings.isTyped(panel) ? html`<button class="button main">שמור הגדרות</button>` : nothing}
    </form>`
}

/**
 * A programme that is on must have a reward, and spaces alone don't count. One that is off may be
 * saved without a reward, which is then stored as null.
 */
async function saveReferralSettings(): Promise<void> {
  if (!requireEdit()) return
  const { referral_enabled, referral_reward } = settings.draft(panel)!.typed
  const fail = (mistake: string | null) => update(shown, { mistake })
  if (referral_enabled && !referral_reward?.trim()) return fail('כשהתוכנית פעילה חובה להגדיר הטבה לחבר')
  const answer = await settings.save(panel, (changes, follows) =>
    changePerson('coaches', panel.coachEmail, changes, follows),
  )
  // Null means that the save was accepted. Any other value is the reason, shown in the form, and
  // the function ends before the success message.
  const why = refusal(answer)
  if (why !== null) return fail(`שגיאה: ${why}`)
  // Clears a mistake left by an earlier try.
  fail(null)
  toast('✓ נשמר')
}
