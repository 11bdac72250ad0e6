/** The nutrition tab: the coach's menu, the trainee's own values, or a choice between the two. */
import { html, type TemplateResult } from 'lit-html'
import type { Meal } from '../../../../domain/nutrition/menu.ts'
import { changed } from '../../../ui/draw.ts'
import { empty } from '../../../ui/loading.ts'
import { tabs } from '../../../ui/tabs.ts'
import { hasCoach, isSelfServe } from '../../coach.ts'
import type { AppSection } from '../../parts.ts'
import { menu } from '../../read.ts'
import { app, type Today } from '../../state.ts'
import { buildYourself } from '../../training/builder/section.ts'
import { targetsOn } from './day.ts'
import './food.css'
import { loadLibraries } from './libraries.ts'
import { menuView } from './menu-view.ts'
import { loadStreak } from './share.ts'
import { trackView } from './track-view.ts'

export const nutritionSection: AppSection = { id: 'nutrition-section', view, load: openNutrition }

/**
 * Starts both loads without waiting for them, so the tab can be drawn before either is finished.
 * Until the earlier days are there, a shared picture counts a streak of 0.
 */
function openNutrition(today: Today): void {
  void loadLibraries()
  void loadStreak(today)
}

type Mode = 'plan' | 'track'

/** What the trainee chose, if there are both. The app asks again after each start. */
let chosen: Mode | null = null

/**
 * `chosen` is a plain variable, so a new value shows only once `changed` has asked for another
 * drawing.
 */
function chooseMode(mode: Mode): void {
  chosen = mode
  changed()
}

function view(today: Today): TemplateResult {
  return html`<div id="nutrition-section" class="stack">${menu.view(app, 'התפריט לא נטען', ({ meals }) => body(today, meals))}</div>`
}

function body(today: Today, meals: readonly Meal[]): unknown {
  const hasMenu = meals.length > 0
  const { calories, protein } = targetsOn(today)
  // One target is enough: 0 calories with 120 g of protein still leads to the trainee's own
  // values.
  const hasTargets = calories > 0 || protein > 0
  // The order of the cases matters. After these three returns both a menu and targets exist, and
  // only then does `chosen` count. If the coach removes the menu while `chosen` is 'plan', the
  // trainee gets her own values instead of an empty menu.
  if (!hasMenu && !hasTargets)
    return isSelfServe()
      ? empty({ icon: '🥗', text: 'עוד אין לך תפריט', action: buildYourself })
      : empty({ text: `עדיין לא הוגדרו לך תפריט או ערכים${hasCoach() ? ' — פנה למאמן' : ''} 🥗` })
  // The empty string stands where the tabs would be, since there is nothing to switch to.
  if (!hasMenu) return trackView(today, '')
  if (!hasTargets) return menuView(today, '')
  // The tabs need a current choice, so until there is one the question takes the place of the
  // whole view.
  if (!chosen) return question()
  const modes = tabs<Mode>({
    label: 'תצוגה',
    chosen,
    choices: [
      ['track', '📊 הערכים שלי'],
      ['plan', '📋 תפריט מוצע'],
    ],
    choose: chooseMode,
  })
  return chosen === 'plan' ? menuView(today, modes) : trackView(today, modes)
}

const question = (): TemplateResult => html`
  <div class="grid modes">
    ${modeButton('plan', '📋', 'תפריט מוצע', isSelfServe() ? 'הארוחות שבנית לך' : 'הארוחות שהמאמן בנה לך')}
    ${modeButton('track', '📊', 'הערכים שלי', 'יעדי מאקרו ומעקב יומי')}
  </div>`

/**
 * Icon and arrow are hidden from screen readers, which then read only the title and the text.
 */
const modeButton = (mode: Mode, icon: string, title: string, text: string): TemplateResult => html`
  <button type="button" class=${`door ${mode === 'plan' ? 'accent' : 'good'}`} @click=${() => chooseMode(mode)}>
    <span class="emblem" aria-hidden="true">${icon}</span>
    <span class="quiet" aria-hidden="true">←</span>
    <span><b class="tone">${title}</b><small class="quiet">${text}</small></span>
  </button>`
