/** The settings of the coach's referral programme: whether trainees are rewarded for bringing a friend, and how. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../../backend/client/client.ts'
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

type Coach = Tables['coaches']['row']

interface Programme {
  isOn: boolean
  reward: string
}

/** Unsaved changes to the settings. They are kept while the coach looks at a trainee's card. */
const draft = { typed: null as Partial<Programme> | null, mistake: null as string | null }
watchUnsaved({ isUnsaved: () => !!panel.lobby && draft.typed !== null })

const programme = reading(async (_lobby: object) => {
  const question = sb.from('coaches').select('referral_enabled,referral_reward').eq('email', panel.coachEmail)
  const answer = await question.one()
  return answer.error ? answer : { data: programmeOf(answer.data), error: null }
})

const programmeOf = (row: Pick<Coach, 'referral_enabled' | 'referral_reward'>): Programme => ({
  isOn: row.referral_enabled ?? false,
  reward: row.referral_reward ?? '',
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
  const shown = { ...stored, ...draft.typed }
  const type = (change: Partial<Programme>) => {
    draft.typed = { ...draft.typed, ...change }
    draft.mistake = null
    changed()
  }
  return html`
    <form class="stack" novalidate @submit=${press(() => saveReferralSettings(lobby, shown))}>
      <p class="quiet">מוצג למתאמנים רק כשמופעל</p>
      ${switchField({ label: stateWord(shown.isOn), value: shown.isOn, change: (isOn) => type({ isOn }) })}
      ${textField({
        label: 'ההטבה לכל חבר שמצטרף',
        placeholder: 'למשל: חודש חינם / ₪100 הנחה בחידוש',
        maxLength: 200,
        value: shown.reward,
        error: draft.mistake,
        input: (reward) => type({ reward }),
      })}
      ${draft.typed ? html`<button class="button main">שמור הגדרות</button>` : nothing}
    </form>`
}

async function saveReferralSettings(lobby: object, shown: Programme): Promise<void> {
  if (!requireEdit()) return
  const { typed } = draft
  const fail = (mistake: string) => {
    draft.mistake = mistake
    changed()
  }
  const reward = shown.reward.trim()
  if (shown.isOn && !reward) return fail('כשהתוכנית פעילה חובה להגדיר הטבה לחבר')
  // Send only the edited field, because another device may have changed the other one.
  const change = {
    ...(typed?.isOn === undefined ? {} : { referral_enabled: shown.isOn }),
    ...(typed?.reward === undefined ? {} : { referral_reward: reward || null }),
  }
  const answer = await changePerson('coaches', panel.coachEmail, change)
  const why = refusal(answer)
  if (why !== null) return fail(`שגיאה: ${why}`)
  draft.mistake = null
  if (draft.typed === typed) draft.typed = null // otherwise the coach has typed more since
  programme.change(lobby, () => programmeOf(answer.data![0]!))
  toast('✓ נשמר')
}
