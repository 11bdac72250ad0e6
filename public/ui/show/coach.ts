/** An example screen: a coach's lobby with the list of trainees. */
import { html } from 'lit-html'
import { redraw } from '../draw.ts'
import { searchField } from '../field.ts'
import { bottomBar, countMark, drawer } from '../nav.ts'
import { inShekels } from '../numbers.ts'
import { toast } from '../toast.ts'

/**
 * Kept outside the templates, which are built anew at each draw, so the open drawer and the typed
 * search survive a redraw.
 */
const state = { open: false, find: '' }

/**
 * Each row holds a name, a score, a tone, when the trainee was last seen and the number for
 * `countMark`. `list` reads them by position, so a new value belongs at the end. `as const` keeps
 * the type of each position: without it a name could also be a number, and `name.includes`
 * wouldn't compile. Scores are strings because one of them is an emoji.
 */
const trainees = [
  ['אורי כהן', '92', 'good', 'לפני 12 דק׳', 0],
  ['דנה לוי', '58', 'warn', 'אתמול', 2],
  ['יובל מזרחי', '31', 'bad', 'לפני 9 ימים', 0],
  ['מאיה אברהם', '❄️', 'cold', 'לפני 4 ימים', 0],
  ['נועם פרץ', '88', 'good', 'לפני 3 שע׳', 120],
  ['שירה ביטון', '100', 'good', 'עכשיו', 0],
  ['תומר גולן', '66', 'warn', 'לפני 5 ימים', 0],
  ['ליאור דהן', '95', 'good', 'לפני 6 שע׳', 0],
  ['עדי שלום', '84', 'good', 'אתמול', 0],
  ['רותם אזולאי', '79', 'good', 'לפני 2 ימים', 0],
  ['גיא חדד', '91', 'good', 'לפני 41 דק׳', 0],
] as const

/**
 * Takes the wanted state instead of flipping it, so closing a closed drawer leaves it closed. The
 * button in the bottom bar does the flipping itself.
 */
const toggle = (open: boolean) => {
  // Must come before the redraw, because the drawer and the bottom bar both read it.
  state.open = open
  redraw()
}

/**
 * The first button of the bottom bar and the drawer share `state.open`, so closing the drawer also
 * clears the mark on that button. The other buttons there only show a toast and leave the state
 * alone.
 */
export const coach = () => html`
  <header class="top-bar">
    <p class="grow clip"><span class="brand">ZV</span> <b>רוני לביא</b> <span class="quiet only-desk">פאנל מאמן</span></p>
    <button class="button bare only-desk">💬 קבוצה</button><button class="button bare only-desk">📣 הודעות</button><button class="button bare only-desk">🏆 שיאים</button>
    <button class="button bare">🔔 ${countMark(3)}</button>
  </header>
  <div class="desk">${list()} ${lobby()}</div>
  <div class="only-phone">${bottomBar('ניווט', [
    { icon: '👥', label: 'מתאמנים', current: state.open, go: () => toggle(!state.open) },
    { icon: '📚', label: 'מאגרים', go: () => toast('מאגרים', 'info') },
    { icon: '💬', label: 'קבוצה', count: 4, go: () => toast('קבוצה', 'info') },
    { icon: '🏆', label: 'ליגה', go: () => toast('ליגה', 'info') },
    { icon: '⚙️', label: 'ניהול', go: () => toast('ניהול', 'info') },
  ])}</div>`

/**
 * Filters before numbering, so `index` counts the matches and the first visible trainee is marked
 * as current. A search for "לו" leaves דנה לוי and עדי שלום: the first of them is now 0 and gets
 * the mark, though she is second in the full list. With no text typed, all rows pass, since any
 * name includes an empty string.
 */
const list = () =>
  drawer(
    { label: 'המתאמנים שלי', open: state.open, close: () => toggle(false) },
    html`
  <header class="head"><h2>המתאמנים שלי</h2><button class="button main small">+ הוסף</button></header>
  ${searchField({
    label: 'חיפוש מתאמן',
    placeholder: 'חיפוש מתאמן...',
    value: state.find,
    input: (text) => {
      state.find = text
      redraw()
    },
  })}
  <ul>${trainees
    .filter(([name]) => name.includes(state.find))
    .map(
      ([name, score, tone, seen, unread], index) => html`
    <li><button class="item pick" aria-current=${index === 0}>
      <span class=${`dot ${tone}`}></span>
      <span class="text"><b class="clip">${name}</b><small>👁 ${seen}</small></span>
      ${countMark(unread)}<span class=${`chip ${tone}`}>${score}</span>
    </button></li>`,
    )}</ul>`,
  )

/**
 * Uses neither `state` nor `trainees`, so a search doesn't change it. The figures are written by
 * hand: 18 active trainees here, 11 rows in the list. A trainee renamed in the list must be
 * renamed here too.
 */
const lobby = () => html`
  <main class="page">
    <div class="figures">
      <div class="tile" style="flex: 3 1 260px"><b class="num huge">${inShekels(14850)}</b><span>הכנסה החודש</span></div>
      <div class="tile bad"><b class="num">${inShekels(1940)}</b><span>חוב פתוח כולל</span></div>
      <div class="tile"><b class="num">4</b><span>מתאמנים עם חוב</span></div>
    </div>
    <div class="figures">
      <div class="tile good"><b class="num">18</b><span>פעילים</span></div>
      <div class="tile warn"><b class="num">3</b><span>מסיימים בקרוב</span></div>
      <div class="tile bad"><b class="num">1</b><span>פג תוקף</span></div>
      <div class="tile accent"><b class="num">2</b><span>ממתינים לתשלום</span></div>
    </div>
    <section class="card">
      <h2>⚠️ דורשים תשומת לב</h2>
      <ul class="list">
        ${[
          ['יובל מזרחי', 'חוב פתוח — 640 ₪', 'bad'],
          ['דנה לוי', 'מסיים ב-29.12.2026', 'warn'],
          ['תומר גולן', 'חייב 450 ₪', 'accent'],
        ].map(
          ([name, line, tone]) =>
            html`<li><button class="item"><span class=${`dot ${tone}`}></span><b class="grow clip">${name}</b><span class="quiet">${line}</span></button></li>`,
        )}
      </ul>
    </section>
    <section class="card">
      <div class="row wrap">
        <span class="emblem bad">🩹</span>
        <div class="grow" style="min-inline-size: 180px"><b>דנה לוי</b> <span class="quiet">· לחיצת כתפיים</span><p class="quiet">"כאב חד בכתף ימין בסט האחרון"</p></div>
        <button class="button">פתח כרטיס</button>
      </div>
    </section>
  </main>`
