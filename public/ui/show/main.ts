/** The page `/ui/`: shows every part by itself, and example screens built from them. Development only. */
import { html } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { draw, drawnBy, redraw } from '../draw.ts'
import { tabs } from '../tabs.ts'
import { chat } from './chat.ts'
import { coach } from './coach.ts'
import { fields } from './fields.ts'
import { home } from './home.ts'
import { money } from './money.ts'
import { parts } from './parts.ts'
import { studio } from './studio.ts'
import { windows } from './windows.ts'
import { workout } from './workout.ts'

const views = { parts: () => [parts(), fields(), windows()], money, studio, home, workout, coach, chat }
type View = keyof typeof views

const accents = ['#ff6b00', '#22c55e', '#3b82f6', '#e11d48', '#1e3a8a', '#fde047']

function show(): void {
  const hash = location.hash.slice(1)
  const view: View = hash in views ? (hash as View) : 'parts'
  const chooser = html`
    <div class="page" style="--width: 1080px; padding-block-end: 0">
      ${tabs({
        label: 'מה להראות',
        chosen: view,
        choices: [
          ['parts', 'חלקים'],
          ['money', 'כסף'],
          ['studio', 'סטודיו'],
          ['home', 'בית'],
          ['workout', 'אימון'],
          ['coach', 'מאמן'],
          ['chat', 'צ׳אט'],
        ],
        choose: (next) => {
          location.hash = next
        },
      })}
      ${
        view === 'parts'
          ? html`<div class="row wrap" role="group" aria-label="צבע המאמן">
              ${accents.map(
                (accent) => html`<button
                  class="button icon" aria-label=${`צבע ${accent}`} style=${`background: ${accent}`}
                  @click=${() => document.documentElement.style.setProperty('--accent', accent)}
                ></button>`,
              )}
            </div>`
          : ''
      }
    </div>`
  draw('page', [chooser, keyed(view, views[view]())])
}

addEventListener('hashchange', redraw)
drawnBy(show)
