/** The coach's own programme: whether a trainee gets something for a friend, and what. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { sb } from '../../../backend.ts'
import { changePerson } from '../../../rows/latest.ts'
import { reading } from '../../../rows/reading.ts'
import { press } from '../../../ui/button.ts'
import { changed } from '../../../ui/draw.ts'
import { switchField, textField } from '../../../ui/field.ts'
import { fold } from '../../../ui/fold.ts'
import type { Section } from '../../../ui/sections.ts'
import { toast } from '../../../ui/toast.ts'
import { watchUnsaved } from '../../../ui/unsaved.ts'
import { refusal, requireEdit } from '../../edit-rights.ts'
import { panel } from '../../state.ts'

interface Programme {
  isOn: boolean
  reward: string
}

/** What waits for its button. Who looks at a trainee meanwhile finds it again in the lobby. */
const draft = { typed: null as Programme | null, mistake: null as string | null }
watchUnsaved({ isUnsaved: () => !!panel.lobby && draft.typed !== null })

const programme = reading(async (_lobby: object) => {
  const question = sb.from('coaches').select('referral_enabled,referral_reward').eq('email', panel.coachEmail)
  const answer = await question.maybeOne()
  if (answer.error) return answer
  const stored: Programme = {
    isOn: answer.data?.referral_enabled ?? false,
    reward: answer.data?.referral_reward ?? '',
  }
  return { data: stored, error: null }
})

export const referralSettings: Section<object> = {
  id: 'referral-settings',
  load: programme.load,
  view: (lobby) =>
    panel.canEdit
      ? fold({
          id: 'referral-settings',
          icon: '🎁',
          title: html`חבר מביא חבר${draft.typed ? html` <span class="chip warn">לא נשמר</span>` : nothing}`,
          summary: programme.gist(lobby, ({ isOn }) => stateWord(isOn)),
          body: () => programme.view(lobby, 'ההגדרות לא נטענו', (stored) => form(lobby, stored)),
        })
      : null,
}

const stateWord = (isOn: boolean): string => (isOn ? 'פעיל' : 'כבוי')

function form(lobby: object, stored: Programme): TemplateResult {
  const typed = draft.typed ?? stored
  const type = (change: Partial<Programme>) => {
    draft.typed = { ...typed, ...change }
    draft.mistake = null
    changed()
  }
  return html`
    <form class="stack" novalidate @submit=${press(() => saveReferralSettings(lobby, typed))}>
      <p class="quiet">מוצג למתאמנים רק כשמופעל</p>
      ${switchField({ label: stateWord(typed.isOn), value: typed.isOn, change: (isOn) => type({ isOn }) })}
      ${textField({
        label: 'ההטבה לכל חבר שמצטרף',
        placeholder: 'למשל: חודש חינם / ₪100 הנחה בחידוש',
        maxLength: 200,
        value: typed.reward,
        error: draft.mistake,
        input: (reward) => type({ reward }),
      })}
      ${draft.typed ? html`<button class="button main">שמור הגדרות</button>` : nothing}
    </form>`
}

async function saveReferralSettings(lobby: object, typed: Programme): Promise<void> {
  if (!requireEdit()) return
  const fail = (mistake: string) => {
    draft.mistake = mistake
    changed()
  }
  const reward = typed.reward.trim() || null
  if (typed.isOn && !reward) return fail('כשהתוכנית פעילה חובה להגדיר הטבה לחבר')
  const change = { referral_enabled: typed.isOn, referral_reward: reward }
  const why = refusal(await changePerson('coaches', panel.coachEmail, change))
  if (why !== null) return fail(`שגיאה: ${why}`)
  if (draft.typed === typed) draft.typed = null // else he has gone on typing meanwhile
  programme.change(lobby, () => ({ isOn: typed.isOn, reward: reward ?? '' }))
  toast('✓ נשמר')
}
