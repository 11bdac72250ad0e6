/** The lobby's section for trainees who referred a friend. The coach rewards both of them. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../../backend/client/client.ts'
import { localPart } from '../../../../domain/address.ts'
import { sb } from '../../../backend.ts'
import { isUnanswered, succeeded } from '../../../rows/answers.ts'
import { once } from '../../../rows/once.ts'
import { reading } from '../../../rows/reading.ts'
import { askText } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { fold } from '../../../ui/fold.ts'
import type { Section } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import { requireEdit } from '../../edit-rights.ts'
import { panel, traineeOf } from '../../state.ts'
import { noticeTo } from '../../write-to-trainee.ts'

/**
 * Lists the coach's pending referrals and lets the coach reward them one by one. Pressing a button
 * asks for the text of the reward, then marks the referral as rewarded and writes to those of the
 * two who are still trainees. The rows are stored per lobby, and after a success the rewarded one
 * is removed from them without another request. Who is still a trainee is looked up in the panel
 * each time, and it decides the wording, the recipients and the final message.
 */
type Referral = Tables['referrals']['row']

const pending = reading((_lobby: object) =>
  sb
    .from('referrals')
    .select()
    .eq('coach_email', panel.coachEmail)
    .eq('status', 'pending')
    .order('created_at', 'desc'),
)

export const pendingReferrals: Section<object> = {
  id: 'referrals',
  load: pending.load,
  follows: true,
  waitsForData: true,
  view(lobby) {
    const rows = pending.of(lobby)
    const hasFailed = !!pending.failure(lobby)
    // An empty list hides the section, but a failed load doesn't, since the coach would otherwise
    // take the error for having no referrals. After a failure the section starts closed.
    if (!rows?.length && !hasFailed) return nothing
    return fold({
      id: 'referrals',
      icon: '🎁',
      title: 'הפניות ממתינות לתגמול',
      summary: pending.gist(lobby, (rows) => rows.length),
      startsOpen: !hasFailed,
      body: () =>
        pending.view(
          lobby,
          'ההפניות לא נטענו',
          (rows) => html`<ul class="list">${rows.map((referral) => row(lobby, referral))}</ul>`,
        ),
    })
  },
}

/**
 * Trimming comes first, so a name made only of spaces also falls back to the part of the email
 * before the @.
 */
const nameFor = (email: string): string => traineeOf(email)?.name?.trim() || localPart(email)

/** Either of the two may have left since. */
const isWithBoth = ({ referrer_email, referee_email }: Referral): boolean =>
  !!traineeOf(referrer_email) && !!traineeOf(referee_email)

/**
 * The friend's name stored with the referral comes before the trainee's current one, so someone
 * who has left can still be named.
 */
const row = (lobby: object, referral: Referral): TemplateResult => html`
  <li class="item">
    <span class="grow"><b><bdi>${nameFor(referral.referrer_email)}</bdi></b> הזמין את <b><bdi>${referral.referee_name || nameFor(referral.referee_email)}</bdi></b></span>
    <button class="button small" @click=${press(() => rewardReferral(lobby, referral))}>${isWithBoth(referral) ? '✓ תגמל את שניהם' : '✓ תגמל'}</button>
  </li>`

async function rewardReferral(lobby: object, referral: Referral): Promise<void> {
  if (!requireEdit()) return
  const question = isWithBoth(referral)
    ? 'מה התגמול שנתת לשני הצדדים? (יירשם ויישלח כהודעה לשניהם)'
    : 'מה התגמול שנתת? (יירשם ויישלח כהודעה למי שעדיין מתאמן אצלך)'
  // The promised reward is read at the press of the button, so the dialog suggests what is stored
  // now. If it is blank, a default gift is suggested.
  const promise = await sb.from('coaches').select('referral_reward').eq('email', panel.coachEmail).one()
  if (!succeeded(promise)) return
  const value = promise.data.referral_reward?.trim() || 'אימון מתנה 🎁'
  const typed = await askText(question, { value, rows: 1, maxLength: 200, required: true })
  // Null means that the dialog was cancelled; nothing has been written so far.
  if (typed === null) return
  const note = typed.trim()
  const { id, referrer_email, referee_email } = referral
  // Someone who has left gets no notice, but the reward is recorded even if neither of the two is
  // left.
  const told = [
    { email: referrer_email, text: `🎁 תודה שהבאת חבר! התגמול שלך: ${note}. כל הכבוד 🙌` },
    { email: referee_email, text: `🎁 ברוך הבא! קיבלת מתנת הצטרפות: ${note}. בוא נתחיל חזק 💪` },
  ].filter(({ email }) => traineeOf(email))
  const reward = { status: 'rewarded', reward_note: note, rewarded_at: 'now' }
  // The filter on `pending` keeps a referral from being rewarded twice when another device was
  // faster. The update and the notices go into one `once` call.
  const answer = await once([
    sb.from('referrals').update(reward).eq('id', id).eq('status', 'pending'),
    ...told.map(({ email, text }) => noticeTo(email, text)),
  ])
  // The lobby may have been opened anew while the dialog was up, so the current one is used if
  // there is one.
  const shown = panel.lobby ?? lobby
  // Without an answer the list stays as it is. After a refusal it is loaded again, so that a
  // referral rewarded elsewhere disappears.
  if (!succeeded(answer, 'ההפניה כבר תוגמלה')) return void (isUnanswered(answer) || pending.load(shown))
  pending.change(shown, (rows) => rows.filter((row) => row.id !== id))
  toast(told.length === 2 ? 'שני הצדדים תוגמלו ✓' : 'התגמול נרשם ✓')
}
