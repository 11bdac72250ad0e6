/** An example screen: a trainee's home. */
import { html } from 'lit-html'
import { number } from '../../../domain/numbers.ts'
import { numberInput } from '../field.ts'
import { bottomBar } from '../nav.ts'
import { bar } from '../progress.ts'
import { toast } from '../toast.ts'

/**
 * Builds the page from fixed sample values: the three lists below become rows of buttons and tabs
 * through `map`, and the rest is literal markup. No state is kept between draws. Pressing the save
 * button or a tab only raises a toast.
 */
const doors = [
  ['🥗', 'תפריט'],
  ['🏋️', 'תוכנית האימונים שלי'],
  ['🏆', 'טבלת שיאים'],
  ['🌐', 'קהילה'],
]
const more = ['👤 הפרטים שלי', '📖 איך זה עובד', '📏 מדידות', '📊 היסטוריה']
/**
 * The order counts, because `home` marks tabs by position: index 1 is the current one, index 2
 * carries a count of 2, and index 3 is locked. Inserting a tab before these moves the marks to
 * other labels.
 */
const tabs = [
  ['🏠', 'בית'],
  ['🏋️', 'אימונים'],
  ['🏆', 'שיאים'],
  ['🥗', 'תזונה'],
  ['📏', 'מדידות'],
  ['📊', 'היסטוריה'],
  ['🔄', 'הסייקל שלי'],
]

/**
 * The step count 6812 is written twice, as the bar's value and as the formatted text beside it, so
 * change both together. The `label!` is needed where the compiler treats an element taken from a
 * `string[]` as possibly undefined.
 */
export const home = () => html`
  <main class="page">
    <header class="row"><p class="grow"><span class="quiet">שלום,</span><br><b style="font-size: var(--t4)">אורי</b></p><button class="button bare">יציאה</button></header>
    <section class="card glow">
      <div class="row wrap">
        <div class="grow"><span class="quiet">⏳ נותרו לסיום הליווי</span>
          <p style="white-space: nowrap"><b class="num giant tone accent">43</b> <b>ימים</b></p></div>
        <button class="button">🔄 חדש ליווי ←</button>
      </div>
    </section>
    <section class="card">
      <div class="row"><span aria-hidden="true">🚶</span><div class="grow">${bar({ label: 'צעדים היום', value: 6812, max: 10_000 })}</div>
        <span><b class="num">${number(6812)}</b> <span class="quiet">צעדים</span></span></div>
    </section>
    <section class="card">
      <div class="row wrap">
        <div class="grow"><b>⚖️ משקל הבוקר</b><p class="quiet">אתמול 82.4 ק״ג</p></div>
        <div class="row">
          <div style="inline-size: 92px">${numberInput({ label: 'משקל הבוקר', placeholder: '82.4' })}</div>
          <button class="button main" @click=${() => toast('המשקל נשמר ✓')}>שמור</button>
        </div>
      </div>
    </section>
    <div class="grid">${doors.map(([icon, name]) => html`<button class="door"><span class="emblem">${icon}</span>${name}</button>`)}</div>
    <div class="grid" style="gap: var(--s2)">${more.map((name) => html`<button class="button">${name}</button>`)}</div>
  </main>
  ${bottomBar(
    'ניווט',
    tabs.map(([icon, label], index) => ({
      icon,
      label: label!,
      current: index === 1,
      locked: index === 3,
      count: index === 2 ? 2 : 0,
      go: () => toast(label!, 'info'),
    })),
  )}`
