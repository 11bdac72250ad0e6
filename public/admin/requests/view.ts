/** What waits for the owner's approval: people who want to train without a coach, and requests for credits. */
import { html, type TemplateResult } from 'lit-html'
import { recordOf } from '../../ui/sections.ts'
import { wholePage } from '../people.ts'
import { reloadButton } from '../reload-button.ts'
import { freelancerCards } from './freelancers.ts'
import { requestCount, tokenRequestRows } from './tokens.ts'
import { freelancers, tokenRequests, waitingFreelancers } from './waiting.ts'

const loadOnce = recordOf(
  (_opening: object) => void Promise.all([freelancers.load(wholePage), tokenRequests.load(wholePage)]),
)

export function requestsView(opening: object): TemplateResult {
  loadOnce(opening)
  // Only the first request on the screen gets the accent button.
  const hasFreelancers = waitingFreelancers().length > 0
  return html`
  <div class="stack" id="requests">
    ${section('🧍 בקשות מסלול עצמאי', freelancers.load, freelancerCards())}
    ${section('🎟️ בקשות טוקנים — מאמנים', tokenRequests.load, tokenRequestRows('coach', !hasFreelancers))}
    ${section('🎟️ בקשות טוקנים — מתאמנים עצמאיים', tokenRequests.load, tokenRequestRows('freelancer', !hasFreelancers && !requestCount()))}
  </div>`
}

const section = (
  title: string,
  load: (of: typeof wholePage) => Promise<unknown>,
  content: unknown,
): TemplateResult => html`
  <section class="card">
    <header class="head"><h2>${title}</h2>${reloadButton(() => load(wholePage))}</header>
    ${content}
  </section>`
