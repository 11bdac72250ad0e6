/** Renders the home screen: today's state, and buttons that lead to everything else. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { remember, remembered } from '../../../device/memory.ts'
import { settings } from '../../../settings.ts'
import { press } from '../../../ui/button.ts'
import { redraw } from '../../../ui/draw.ts'
import { shownSections, surfaces, viewsOf } from '../../../ui/sections.ts'
import { tabs } from '../../../ui/tabs.ts'
import { coachFrozenReason, hasCoach } from '../../coach.ts'
import { goCommunity, goDetail, type TabName } from '../../go.ts'
import type { AppSection, NavButton } from '../../parts.ts'
import { accountButtons, homeCards, homeLines, homeSlots, shortcuts, tiles } from '../../places.ts'
import { withLoaded } from '../../soon.ts'
import { app, type Today } from '../../state.ts'
import { chatTile } from '../../talk/chat/button.ts'
import './home.css'

/** Hidden while the coach's account awaits approval. */
const HELD_BACK = ['hl-weigh', 'hl-debt']

export function launcher(today: Today): TemplateResult {
  const isFrozen = !!coachFrozenReason()
  const shownOf = (sections: readonly AppSection[]) =>
    shownSections(withLoaded(sections.filter(({ id }) => !isFrozen || !HELD_BACK.includes(id))), today)
  return html`
    <main class="page" id="home-launcher" tabindex="-1">
      <h1 class="unseen">בית</h1>
      ${chips()}
      <div class="now" style=${keptHeight('now')}>
        ${viewsOf(shownOf(homeSlots))}${surfaces([shownOf(homeLines)])}
      </div>
      ${grid('tiles', [...shown(tiles).map(tile), hasCoach() && shown(tiles).length % 2 ? chatTile() : nothing])}
      <div class="cards" style=${keptHeight('cards')}>${viewsOf(shownOf(homeCards))}</div>
      ${isFrozen ? nothing : grid('shortcuts', shown(shortcuts).map(shortcut))}
      ${footer()}
    </main>`
}

/**
 * The sections above the buttons load one by one. Until all have loaded, they keep the height that they had last time,
 * in px, so that no button moves away from under a thumb.
 */
const HEIGHT_KEYS = { now: 'zv_home_room', cards: 'zv_home_cards_room' }
let isLoading = true

function keptHeight(part: keyof typeof HEIGHT_KEYS): unknown {
  const height = isLoading && Number(remembered(HEIGHT_KEYS[part]))
  return height ? `min-block-size: ${height}px` : nothing
}

/** Releases the kept heights and stores the new ones. Call it when all sections above the buttons have loaded. */
export function rememberHeight(): void {
  isLoading = false
  redraw()
  for (const [part, key] of Object.entries(HEIGHT_KEYS)) {
    const height = document.querySelector<HTMLElement>(`#home-launcher > .${part}`)?.offsetHeight
    if (height !== undefined) remember(key, `${height}`)
  }
}

const shown = (buttons: readonly NavButton[]) => buttons.filter((button) => button.shown?.() ?? true)

const grid = (name: string, content: unknown) => html`<nav class=${`grid ${name}`}>${content}</nav>`

/** Renders text buttons for the most used screens. */
const chips = (): TemplateResult =>
  tabs<TabName | 'home' | 'community'>({
    label: 'מסכים',
    chosen: 'home',
    choices: [
      ['home', 'בית'],
      ['workouts', 'אימון'],
      ['nutrition', 'תזונה'],
      ...(hasCoach() ? [['community', 'קהילה'] as const] : []),
    ],
    choose: (name) => (name === 'community' ? goCommunity() : name !== 'home' && goDetail(name)),
  })

const tile = ({ icon, label, go, isNext }: NavButton) => html`
  <button class=${`door ${isNext?.() ? 'next' : ''}`} @click=${press(go)}>
    <span class="emblem" aria-hidden="true">${icon}</span>${label}
  </button>`

const shortcut = ({ icon, label, go }: NavButton) => html`
  <button class="button" @click=${press(go)}>${icon} ${label}</button>`

const footer = () => html`
  <footer class="stack tight">
    <p><bdi dir="ltr">${app.currentEmail}</bdi></p>
    <p class="row wrap">
      <a href="/privacy/">מדיניות פרטיות</a>
      <a href="/terms/">תנאי שימוש</a>
      ${settings.supportPage ? html`<a href=${settings.supportPage} target="_blank" rel="noopener">תמיכה</a>` : nothing}
      ${shown(accountButtons).map(({ label, go }) => html`<button @click=${press(go)}>${label}</button>`)}
    </p>
  </footer>`
