/** The lobby's section for trainees who referred a friend. The coach rewards both of them. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../../backend/client/client.ts'
import { localPart } from '../../../../domain/address.ts'
import { sb } from '../../../backend.ts'
import { whenOnline } from '../../../device/connection.ts'
import { isUnanswered, requestKeyFor } from '../../../rows/once.ts'
import { reading } from '../../../rows/reading.ts'
import { askText } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { fold } from '../../../ui/fold.ts'
import type { Section } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import { accepted, requireEdit } from '../../edit-rights.ts'
import { panel, traineeOf } from '../../state.ts'
import { writeToTrainee } from '../../talk/chat/write.ts'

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
  view(lobby) {
    const rows = pending.of(lobby)
    const hasFailed = !!pending.failure(lobby)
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

const nameFor = (email: string): string => traineeOf(email)?.name?.trim() || localPart(email)

const row = (lobby: object, referral: Referral): TemplateResult => html`
  <li class="item">
    <span class="grow"><b><bdi>${nameFor(referral.referrer_email)}</bdi></b> הזמין את <b><bdi>${referral.referee_name || nameFor(referral.referee_email)}</bdi></b></span>
    <button class="button small" @click=${press(() => rewardReferral(lobby, referral))}>✓ תגמל את שניהם</button>
  </li>`

async function rewardReferral(lobby: object, referral: Referral): Promise<void> {
  if (!requireEdit()) return
  const question = 'מה התגמול שנתת לשני הצדדים? (יירשם ויישלח כהודעה לשניהם)'
  const typed = await askText(question, { value: 'אימון מתנה 🎁', rows: 1, maxLength: 200, required: true })
  if (typed === null) return
  const reward = { status: 'rewarded', reward_note: typed.trim(), rewarded_at: new Date().toISOString() }
  if (!(await giveReward(reward, referral, lobby)))
    toast('השרת לא ענה — התגמול יירשם ויישלח כשהחיבור יחזור', 'err', { seconds: 6 })
}

/**
 * Stores the reward and writes to both trainees. Returns false if an answer is missing: all of it is then sent again
 * when the connection is back, and what was already stored stays as it is.
 */
async function giveReward(
  reward: { status: string; reward_note: string; rewarded_at: string },
  referral: Referral,
  lobby: object,
): Promise<boolean> {
  const { id, referrer_email, referee_email } = referral
  const giveLater = () => {
    whenOnline(() => giveReward(reward, referral, lobby))
    return false
  }
  const stored = await sb
    .from('referrals')
    .update(reward)
    .eq('id', id)
    // Another device may have been faster, and nobody should be thanked twice. The time recognises this very reward.
    .any(['status', 'eq', 'pending'], ['rewarded_at', 'eq', reward.rewarded_at])
    .returning('id')
  pending.change(panel.lobby ?? lobby, (rows) => rows.filter((row) => row.id !== id))
  if (isUnanswered(stored)) return giveLater()
  if (!accepted(stored)) {
    void pending.load(lobby)
    return true
  }
  const note = reward.reward_note
  const texts = [
    [referrer_email, `🎁 תודה שהבאת חבר! התגמול שלך: ${note}. כל הכבוד 🙌`],
    [referee_email, `🎁 ברוך הבא! קיבלת מתנת הצטרפות: ${note}. בוא נתחיל חזק 💪`],
  ] as const
  const answers = await Promise.all(
    texts.map(([email, text]) => writeToTrainee(email, text, requestKeyFor(`reward ${id} ${email}`))),
  )
  if (answers.some(isUnanswered)) return giveLater()
  const missed = texts.filter((_, index) => answers[index]!.error).map(([email]) => nameFor(email))
  if (missed.length) toast(`התגמול נרשם, אך ההודעה לא הגיעה אל ${missed.join(' ואל ')}`, 'err')
  else toast('שני הצדדים תוגמלו ✓')
  return true
}
