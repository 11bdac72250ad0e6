/** Fields for choosing a plan without a coach and accepting its terms, used for joining and for renewing. */
import { html, type TemplateResult } from 'lit-html'
import { SELF_SERVE_PLANS, selfServeSummary, selfServeTermsVersion } from '../../../domain/self-serve.ts'
import { checkField } from '../../ui/field.ts'
import { choice } from '../../ui/tabs.ts'

export interface ChosenTrack {
  plan: string
  /** Whether the user accepts the terms of this plan. Each plan has its own. */
  agrees: boolean
}

export const MUST_AGREE = 'כדי להצטרף צריך לאשר את התקנון'

type Choose = (change: Partial<ChosenTrack>) => unknown

export const trackField = ({ plan }: ChosenTrack, type: Choose): TemplateResult => html`
  ${choice({
    label: 'מסלול',
    chosen: plan,
    choices: SELF_SERVE_PLANS.map(({ key, label }) => [key as string, label] as const),
    choose: (plan) => type({ plan, agrees: false }),
  })}
  <small class="quiet">${selfServeSummary(plan)}</small>`

export const termsField = ({ plan, agrees }: ChosenTrack, type: Choose): TemplateResult => html`
  ${checkField({ label: 'קראתי את התקנון ואני מאשר אותו', value: agrees, change: (agrees) => type({ agrees }) })}
  <small class="quiet">
    <a href=${`/freelancer-terms/?plan=${plan}`} target="_blank">התקנון של המסלול</a> · <bdi dir="ltr">${selfServeTermsVersion(plan)}</bdi>
  </small>`
