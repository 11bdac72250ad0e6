/** Examples of all parts that only display something. */
import { html } from 'lit-html'
import { number } from '../../../domain/numbers.ts'
import { avatar } from '../avatar.ts'
import { press } from '../button.ts'
import { lineChart } from '../chart.ts'
import { ago, date, dateTime, longDate, weekdayDate } from '../dates.ts'
import { fold } from '../fold.ts'
import { bellIcon, closeIcon, moreIcon, onIcon, playIcon } from '../icons.ts'
import { empty, loadFailed, loading, skeleton, status } from '../loading.ts'
import { inShekels } from '../numbers.ts'
import { videoPlayer, voiceNote } from '../player.ts'
import { bar, ring } from '../progress.ts'
import { trend } from '../trend.ts'

/**
 * Fills a grid of cards and a pair of charts with fixed sample values, chosen to show edge cases
 * too: an empty name, a negative sum, gaps in a series. `parts` puts the cards together, and each
 * card comes from a function of its own that keeps no state. `wait` stands in for slow work: its
 * promise is fulfilled after the given number of seconds, so a button or a retry has something to
 * wait for.
 */
const wait = (seconds: number) => new Promise((done) => setTimeout(done, seconds * 1000))

/**
 * The functions called here are constants declared further down, so call it only after the module
 * has loaded. `charts` stays outside this grid because it brings its own.
 */
export const parts = () => html`
  <div class="page" style="--width: 1080px">
    <div class="grid" style="--min: 320px; align-items: start">
      ${type()} ${buttons()} ${marks()} ${progress()} ${people()} ${players()} ${faces()}
    </div>
    ${charts()}
  </div>`

/**
 * The `bdi` elements keep mixed text in its written order: in a right-to-left line, "62.5 × 12"
 * would otherwise appear as "12 × 62.5". One fixed day is passed to several date formats for
 * comparison, while `longDate` gets the present moment and so changes from day to day. The
 * balance, -1940.5, tries a minus sign and a fraction at once.
 */
const type = () => html`
  <section class="card">
    <div class="row"><b class="num giant">82.4</b><span class="quiet">ק״ג<br>הבוקר</span></div>
    <h1>לחיצת חזה בשיפוע</h1>
    <h2>כותרת של כרטיס</h2>
    <p>הגב צמוד לספסל, השכמות אסופות, והמוט יורד לאט עד קו החזה. <a href="#parts">איך עושים את זה נכון</a></p>
    <p class="quiet">קודם: <bdi dir="ltr">62.5 × 12</bdi> · מנוחה 1:30 · <bdi dir="ltr">4x8-12</bdi></p>
    <dl class="facts">
      <dt>מייל</dt><dd><bdi dir="ltr">noam.peretz@example.test</bdi></dd>
      <dt>טלפון</dt><dd><bdi dir="ltr">054-555-0182</bdi></dd>
      <dt>ליווי עד</dt><dd>${date('2026-12-05')}</dd>
      <dt>פגישה</dt><dd>${weekdayDate('2026-12-05')}</dd>
      <dt>עודכן</dt><dd>${dateTime('2026-12-05T18:05')}</dd>
      <dt>היום</dt><dd>${longDate(new Date())}</dd>
      <dt>מאזן</dt><dd class="num tone bad">${inShekels(-1940.5)}</dd>
    </dl>
  </section>`

/**
 * The handler given to `press` returns the promise of `wait(3)`, so the press lasts three seconds.
 * The button beside it has `aria-busy` written by hand, which lets the busy look be seen without
 * pressing anything.
 */
const buttons = () => html`
  <section class="card">
    <header class="head"><h2>כפתורים</h2><button class="button small">+ הוסף יום</button></header>
    <div class="buttons"><button class="button main">שמור תוכנית</button><button class="button">ביטול</button></div>
    <div class="row wrap">
      <button class="button danger">🗑 מחק לקוח</button>
      <button class="button bare">דלג</button>
      <button class="button" disabled>נעול</button>
      <button class="button icon" aria-label="הפעל">${playIcon}</button>
      <button class="button bare icon" aria-label="סגור">${closeIcon}</button>
      <button class="button small icon" aria-label="עוד">${moreIcon}</button>
    </div>
    <div class="buttons">
      <button class="button main" @click=${press(() => wait(3))}>לחץ ושמור</button>
      <button class="button" aria-busy="true">שומר...</button>
    </div>
    <button class="button main tall wide">✓ סיים ושלח</button>
  </section>`

/**
 * The empty string among the tones gives a dot with no tone class. `aria-pressed` is bound as an
 * ordinary attribute, so lit-html writes the words "true" and "false"; a boolean binding with `?`
 * would drop the attribute for false, and the chip would no longer count as a toggle. `index < 2`
 * presses the first two muscles.
 */
const marks = () => html`
  <section class="card">
    <h2>סימנים</h2>
    <div class="row wrap">
      <span class="chip good">92</span><span class="chip warn">58</span><span class="chip bad">🚨 72%</span>
      <span class="chip cold">❄️ מוקפא</span><span class="chip accent">רסט-פאוז</span><span class="chip plum">דרופ סט</span>
      <span class="chip">♂</span><span class="count">3</span>
    </div>
    <div class="row wrap">
      ${['good', 'warn', 'bad', 'cold', 'accent', ''].map((tone) => html`<span class=${`dot ${tone}`}></span>`)}
    </div>
    <div class="chips">
      ${['חזה', 'גב', 'רגליים', 'ישבן', 'כתפיים', 'יד קדמית'].map(
        (muscle, index) => html`<button class="chip" aria-pressed=${index < 2}>${muscle}</button>`,
      )}
    </div>
    <div class="row wrap">
      <span class="emblem">🥗</span><span class="emblem accent">🏋️</span><span class="emblem good">🏆</span>
      <span class="emblem bad">🩹</span><span class="emblem cold">❄️</span>
    </div>
  </section>`

/**
 * A ring's second argument is free content, a number, an emoji or a dash, and isn't derived from
 * `value`. A score is therefore written three times, in the label, the value and the content, and
 * these must agree. The bars take a `max` instead: 6812 of 10,000 is about 68%, and 141 of 160
 * about 88%.
 */
const progress = () => html`
  <section class="card">
    <h2>התקדמות</h2>
    <div class="row wrap">
      ${ring({ label: 'ציון בריאות 92', value: 92, tone: 'good' }, 92)}
      ${ring({ label: 'ציון בריאות 58', value: 58, tone: 'warn' }, 58)}
      ${ring({ label: 'מוקפא', value: 100, tone: 'cold' }, '❄️')}
      ${ring({ label: 'אין נתונים', value: 0 }, '—', 56)}
    </div>
    <div class="row"><span class="quiet">צעדים</span><div class="grow">${bar({ label: 'צעדים', value: 6812, max: 10_000 })}</div><b class="num">${number(6812)}</b></div>
    <div class="row"><span class="quiet">חלבון</span><div class="grow">${bar({ label: 'חלבון', value: 141, max: 160, tone: 'good' })}</div><b class="num">141 ג׳</b></div>
    ${status('בונה את התוכנית, עוד כחצי דקה', 'busy')} ${status('התוכנית נשמרה', 'ok')}
    ${status('לא נשמר: אין חיבור', 'err')}
  </section>`

/**
 * The rows mix strings and numbers, so the compiler sees each element as either; that is why
 * `String(name)` and `Number(days)` are there. The third row has an empty name, for which `||`
 * puts in a fallback text, while `avatar` gets the empty string. Times are counted back from now
 * in days of 86,400,000 ms: 9 gives nine days ago, 0 the present moment. Give each fold an `id` of
 * its own.
 */
const people = () => html`
  <section class="card">
    <header class="head"><h2>רשימה</h2><button class="button bare small">הכול ${onIcon}</button></header>
    <ul class="list">
      ${[
        ['יובל מזרחי', 'חוב פתוח — 640 ₪', 'bad', 9],
        ['אלכסנדרה-ויקטוריה בן אברהם-רוזנצווייג', 'מסיים ב-29.12.2026', 'warn', 1],
        ['', 'noname.trainee@example.test', 'good', 0],
      ].map(
        ([name, line, tone, days]) => html`
          <li><button class="item">
            ${avatar(String(name))}
            <span class="text"><b class="clip">${name || 'ללא שם'}</b><small class="clip">${line}</small></span>
            <small class="quiet">${ago(Date.now() - Number(days) * 86_400_000)}</small>
            <span class=${`dot ${tone}`}></span>
          </button></li>`,
      )}
    </ul>
    <div class="surface">
      ${fold({ id: 'show-notes', icon: '📝', title: 'יומן הערות פרטי (3)', summary: 'השבוע בלי לחיצות מעל הראש', body: () => html`<p>השבוע בלי לחיצות מעל הראש</p>` })}
      ${fold({ id: 'show-weight', icon: '📈', title: 'מעקב התקדמות', summary: html`<b class="num">66.2</b> ק"ג`, trend: trend([69.4, 69.1, 68.6, 68.7, 68.2, 67.9, 67.3, 66.5, 66.2]), body: () => html`<p>66.2 ק"ג</p>` })}
      ${fold({ id: 'show-log', icon: '📊', title: 'יומן אימונים', summary: html`שבוע <b class="num">6</b>`, trend: trend([14, 18, 16, 22, 20, 25], 'bars'), body: () => html`<p>6 אימונים</p>` })}
      ${fold({ id: 'show-debt', icon: '💳', title: 'מצב כספי', startsOpen: true, body: () => html`<button class="button main">✓ אשר</button>` })}
    </div>
  </section>`

/**
 * Resolved against this module's address, not the page's, so the page's own path doesn't matter.
 * In the source tree, three steps up from `public/ui/show/` lead to the folder that holds
 * `public`, and from there into `example/videos`.
 */
const video = new URL('../../../example/videos/deadlift.mp4', import.meta.url).href

/**
 * Shows both kinds of player twice, once with the sample video and once with a `/gone` address, so
 * that playing and failing can be compared. The voice note is given the video file as well.
 */
const players = () => html`
  <section class="card">
    <h2>הקלטה וסרטון</h2>
    ${voiceNote(video)} ${voiceNote('/gone.webm')}
    ${videoPlayer({ address: video, label: 'דדליפט', mark: '🎥 סרטון לביקורת' })}
    ${videoPlayer({ address: '/gone.mp4', label: 'סרטון שנמחק' })}
  </section>`

/**
 * Puts the states of a list side by side: loading, failed and empty. The retry takes one second
 * through `wait(1)`, and the action of the empty state does nothing.
 */
const faces = () => html`
  <section class="card">
    <h2>${bellIcon}</h2>
    ${loading()} ${skeleton(3)}
    ${loadFailed(() => wait(1), 'הרשימה לא נטענה', 'אין חיבור לשרת')}
    ${empty({ icon: '🏋️', text: 'אין ימים עדיין', more: 'יום אימון הוא כמה תרגילים שעושים יחד', action: { label: '+ הוסף יום', run: () => {} } })}
  </section>`

/**
 * Labels of the first chart, matched by position with its two series. All three lists have twelve
 * entries, so a new day needs a value, or null, in both series.
 */
const days = [
  '02.11',
  '05.11',
  '09.11',
  '12.11',
  '16.11',
  '19.11',
  '23.11',
  '26.11',
  '30.11',
  '03.12',
  '07.12',
  '10.12',
]

/**
 * A null keeps the place of a day without a measurement: 20.9 stands third and so belongs to
 * 09.11, the third label. Leaving the null out would move the later values to earlier days. In the
 * second chart, `toneAt` and `note` get the index of a point: index 3 is the fall from 102.5 to
 * 101, which is toned bad, and its note reads 75×10. The list of weights inside `note` must keep
 * as many entries as `values`.
 */
const charts = () => html`
  <div class="grid" style="--min: 320px">
    <section class="card">
      <h2>📈 מעקב התקדמות</h2>
      ${lineChart({
        label: 'משקל ואחוז שומן',
        points: days,
        series: [
          {
            name: 'משקל',
            unit: 'ק״ג',
            filled: true,
            values: [86.2, 85.9, 85.1, 85.4, 84.6, 84.2, 84.3, 83.5, 83.1, 82.8, 82.9, 82.4],
          },
          {
            name: '% שומן',
            unit: '%',
            tone: 'good',
            second: true,
            values: [21.4, null, 20.9, null, null, 20.1, 19.8, null, 19.5, 19.2, null, 18.8],
          },
        ],
      })}
    </section>
    <section class="card">
      <h2>לחיצת חזה — 1RM משוער</h2>
      ${lineChart({
        label: 'משקל משוער למקסימום לפי שבוע',
        points: ['ש׳1', 'ש׳2', 'ש׳3', 'ש׳4', 'ש׳5'],
        series: [
          {
            name: 'משוער',
            unit: 'ק״ג',
            filled: true,
            values: [96, 98.7, 102.5, 101, 106.7],
            toneAt: (index) => (index === 3 ? 'bad' : undefined),
          },
        ],
        note: (index) => html`הסט הטוב: <bdi dir="ltr">${[72, 74, 77.5, 75, 80][index]}×10</bdi>`,
      })}
    </section>
  </div>`
