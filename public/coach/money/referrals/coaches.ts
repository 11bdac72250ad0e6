/** The lobby's section for referring other coaches: the coach's code, and the coaches who joined with it. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Procedures } from '../../../../backend/client/client.ts'
import { COACH_REFERRAL_REWARD } from '../../../../domain/credits.ts'
import { counted } from '../../../../domain/numbers.ts'
import { chatLink } from '../../../../domain/phone.ts'
import { coachCode } from '../../../../domain/referrals.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { ownCode } from '../../../shared/referral/own-code.ts'
import { press } from '../../../ui/button.ts'
import { copyText } from '../../../ui/copy.ts'
import { fold } from '../../../ui/fold.ts'
import type { Section } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import { panel } from '../../state.ts'

/**
 * Fetches the coach's own referral code, creating one if needed, and then the coaches who joined
 * with it. Both arrive as one value stored per lobby, from which the section draws its summary and
 * body. The order matters: the list is requested only once there is a code, and an error in either
 * step becomes the error of the whole reading. A coach without a code gets null, which hides the
 * section.
 */
const brought = reading(async (_lobby: object) => {
  const me = () => panel.coachEmail
  const code = await ownCode({
    read: () => sb.from('coaches').select('referral_code').eq('email', me()).maybeOne(),
    // The update matches only while the stored code is still null. If two devices each make a
    // code, the later write changes no row and the first code stands. `returning` lets the answer
    // show whether a row was changed.
    write: (referral_code) =>
      sb
        .from('coaches')
        .update({ referral_code })
        .eq('email', me())
        .isNull('referral_code')
        .returning('email'),
    make: coachCode,
  })
  if (code.error) return code
  // No code and no error is a valid result, kept apart from a failure so that the section can
  // disappear without a message.
  if (!code.data) return { data: null, error: null }
  const coaches = await sb.rpc('brought_coaches')
  return coaches.error ? coaches : { data: { code: code.data, coaches: coaches.data }, error: null }
})

export const coachReferral: Section<object> = {
  id: 'coach-referral',
  load: brought.load,
  follows: true,
  // The strict comparison matters: only null, the result for a coach without a code, hides the
  // section. With undefined the fold is still drawn, and its body can show the error text.
  view: (lobby) =>
    brought.of(lobby) === null
      ? nothing
      : fold({
          id: 'coach-referral',
          icon: '🤝',
          title: `הבא מאמן — קבל ${COACH_REFERRAL_REWARD} טוקנים`,
          summary: brought.gist(lobby, (read) => read?.coaches.length || undefined),
          body: () => brought.view(lobby, 'הקוד לא נטען', (read) => read && view(read)),
        }),
}

interface Brought {
  code: string
  coaches: Procedures['brought_coaches']['result']
}

/**
 * The heading counts only active coaches, but the list holds all of them: with three coaches of
 * whom one is active, it says one above three lines. The share link names no recipient.
 */
const view = ({ code, coaches }: Brought): TemplateResult => html`
  <div class="stack">
    <p class="quiet">מאמן/בעל סטודיו שנרשם עם הקוד שלך וסוגר מנוי — ותקבל ${COACH_REFERRAL_REWARD} טוקני AI במתנה.</p>
    <div class="row">
      <button class="button grow" @click=${press(() => copy(code))}>
        <span><small class="quiet">הקוד שלי (העתק)</small><br><b class="num" dir="ltr">${code}</b></span>
      </button>
      <a class="button" href=${chatLink('', invitation(code))} target="_blank" rel="noopener">📲 שתף</a>
    </div>
    ${
      coaches.length
        ? html`
          <h3>מאמנים שהבאת (${counted(coaches.filter(({ is_active }) => is_active).length, 'אחד פעיל', 'פעילים')}):</h3>
          <ul class="list">${coaches.map(
            (coach) => html`<li class="item"><bdi class="grow">${coach.name}</bdi>${state(coach)}</li>`,
          )}</ul>`
        : nothing
    }
  </div>`

const invitation = (code: string): string =>
  `מנהל.ת סטודיו או מאמן.ת אישי? 💪 אני עובד.ת עם Zorvane — פאנל ניהול מלא למאמנים. הירשמו עם קוד ההפניה שלי ${code} ושנינו מרוויחים 🎁`

/**
 * The order of the checks matters because `referral_rewarded` has three states. True means
 * rewarded, and null marks a coach who was registered before and earns no reward. Null is falsy
 * too, so it must be caught before the last return, which deals with false and depends on
 * `is_active`.
 */
function state(coach: Brought['coaches'][number]): TemplateResult {
  if (coach.referral_rewarded) return html`<small class="tone good">✓ תוגמל</small>`
  if (coach.referral_rewarded === null) return html`<small class="quiet">היה רשום בעבר · בלי תגמול</small>`
  return coach.is_active
    ? html`<small class="tone warn">פעיל · ממתין לתגמול</small>`
    : html`<small class="quiet">ממתין לאישור</small>`
}

/**
 * The message appears only if `copyText` reports success.
 */
async function copy(code: string): Promise<void> {
  if (await copyText(code)) toast('הקוד הועתק ✓')
}
