/** Lets people request a self-serve track again. The platform's owner answers the request. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { selfServePlan, selfServeTermsVersion } from '../../../../domain/self-serve.ts'
import { sb } from '../../../backend.ts'
import { errorText } from '../../../rows/answers.ts'
import { type ChosenTrack, MUST_AGREE, termsField, trackField } from '../../../shared/self-serve/track.ts'
import { press } from '../../../ui/button.ts'
import { update } from '../../../ui/draw.ts'
import type { Trainee } from '../../state.ts'

/** Kept apart from the trainee's row, because that may reload while the trainee chooses. */
const draft = { chosen: null as ChosenTrack | null, mistake: null as string | null }

/** `took` is called with the trainee's new row when the request is stored. `isNextStep` gives the button the accent colour. */
export function tracks(
  trainee: Trainee,
  took: (trainee: Trainee) => void,
  isNextStep = true,
): TemplateResult {
  const chosen = draft.chosen ?? { plan: selfServePlan(trainee.freelancer_plan).key, agrees: false }
  const type = (change: Partial<ChosenTrack>) =>
    update(draft, { chosen: { ...chosen, ...change }, mistake: null })
  return html`
    <form class="stack" novalidate @submit=${press(() => ask(chosen, took))}>
      ${trackField(chosen, type)}${termsField(chosen, type)}
      ${draft.mistake ? html`<p class="tone bad" role="alert">${draft.mistake}</p>` : nothing}
      <button class=${`button tall ${isNextStep ? 'main' : ''}`}>שליחת בקשה</button>
    </form>`
}

async function ask({ plan, agrees }: ChosenTrack, took: (trainee: Trainee) => void): Promise<void> {
  if (!agrees) return refuse(MUST_AGREE)
  const answer = await sb.rpc('ask_for_track', {
    p_plan: plan,
    p_waiver_version: selfServeTermsVersion(plan),
  })
  if (answer.error) return refuse(errorText(answer.error))
  draft.chosen = null
  took(answer.data!)
}

const refuse = (why: string): void => update(draft, { mistake: why })
