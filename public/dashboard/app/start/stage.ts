/** Renders the whole page: the app, or the card on which the start ended. */
import { html, nothing } from 'lit-html'
import { currentDay } from '../../../../domain/calendar.ts'
import { changed } from '../../../ui/draw.ts'
import { orFailed } from '../../../ui/loading.ts'
import { where } from '../../go.ts'
import { app, ownName, type Today, type Trainee } from '../../state.ts'
import { coachQuestion } from '../../team/coach/question.ts'
import { resumeOffer } from '../../training/workout/offer.ts'
import { cover } from '../brand/cover.ts'
import { detail } from '../home/detail.ts'
import { launcher } from '../home/launcher.ts'
import { topBar } from '../home/top-bar.ts'
import { type LoadError, loadError, noCoachYet, selfServeRequest } from './stopped.ts'

/**
 * Holds the state that decides what fills the page, and draws the page from it. While now is
 * 'starting' only the cover and perhaps the resume offer appear; 'app' adds the bar and the home
 * or detail screen, and the other values add the bar and a card. Code that assigns to stage
 * directly must call changed() afterwards, as showRequest does.
 */
export const stage = {
  now: 'starting' as 'starting' | 'app' | 'waiting' | 'applied' | 'asked' | 'failed',
  error: null as LoadError | null,
  /** The row of somebody who has only applied for the self-serve track. */
  request: null as Trainee | null,
  today: { date: currentDay() } as Today,
}

export const page = () => html`
  ${cover()}
  ${stage.now === 'starting' ? nothing : html`${topBar({ name: stage.request?.name || ownName(), screen: stage.now === 'app' ? where.screen : null })}${screen()}`}
  ${app.currentEmail ? orFailed(resumeOffer) : nothing}`

/**
 * The error must be set before now becomes 'failed', and the request before it becomes 'applied',
 * because both are used without a check.
 */
function screen(): unknown {
  if (stage.now === 'failed') return loadError(stage.error!)
  if (stage.now === 'waiting') return noCoachYet()
  if (stage.now === 'applied') return selfServeRequest(stage.request!, showRequest)
  if (stage.now === 'asked') return coachQuestion()
  return where.screen === 'home' ? launcher(stage.today) : detail(stage.today)
}

/**
 * The top bar prefers the request's name, so a corrected name appears there too.
 */
function showRequest(request: Trainee): void {
  stage.request = request
  changed()
}
