/** An example screen: a live workout. */
import { html } from 'lit-html'
import { redraw } from '../draw.ts'
import { numberInput } from '../field.ts'
import { checkIcon, closeIcon, playIcon } from '../icons.ts'
import { bar } from '../progress.ts'

/**
 * Draws a workout in progress around one piece of state, this list: the fields and the done
 * buttons write into its objects, and the next draw reads them back. The clock, the rest timer and
 * the count of 7 out of 18 are fixed text and don't follow the list. The casts on the first row
 * widen `weight` and `reps` for the whole list, so that the handlers may store a number or null.
 * `no` is text.
 */
const sets = [
  { no: '1', weight: 40 as number | null, reps: 12 as number | null, done: true, last: 40 },
  { no: '2', weight: 62.5, reps: 12, done: true, last: 60 },
  { no: '3', weight: null, reps: null, done: false, last: 63 },
  { no: '3.5', weight: null, reps: null, done: false, last: 50 },
]

/**
 * The two fields store their value without a redraw, since the user is looking at what was just
 * typed. The done button has to redraw, because `aria-pressed` is written from `set.done` only
 * while drawing. It changes nothing but the flag: in set 3 the weight is null and the field shows
 * last time's 63 as a placeholder, and the weight stays null until the field reports a value. The
 * handlers hold the set object itself, not its index, so they change the same objects that later
 * draws go through.
 */
export const workout = () => html`
  <main class="page">
    <header class="row">
      <button class="button icon" aria-label="יציאה מהאימון">${closeIcon}</button>
      <div class="grow" style="text-align: center"><b>יום א׳ — חזה</b><p class="quiet num" style="font-weight: 500">24:16</p></div>
      <button class="button main">סיים</button>
    </header>
    ${bar({ label: 'סטים שבוצעו', value: 7, max: 18 })}
    <section class="card">
      <div class="row">
        <div class="grow"><h1>לחיצת חזה בשיפוע</h1><p class="quiet">קודם: <bdi dir="ltr">62.5 × 12</bdi> · מנוחה 1:30</p></div>
        <button class="button icon" aria-label="הדגמה">${playIcon}</button>
      </div>
      <div class="row wrap"><span class="chip good">↑ <bdi dir="ltr">63–64</bdi> ק״ג</span><span class="chip accent">רסט-פאוז</span></div>
      <ol class="stack" style="gap: var(--s2)">
        ${sets.map(
          (set) => html`
            <li class="row" style="gap: var(--s2)">
              <b class="num quiet" style="inline-size: 28px">${set.no}</b>
              <div class="grow">${numberInput({
                label: 'ק״ג',
                value: set.weight,
                placeholder: String(set.last),
                input: (value) => {
                  set.weight = value
                },
              })}</div>
              <div class="grow">${numberInput({
                label: 'חזרות',
                whole: true,
                value: set.reps,
                placeholder: '8–12',
                input: (value) => {
                  set.reps = value
                },
              })}</div>
              <button class="button icon done" aria-label="בוצע" aria-pressed=${set.done} style="min-block-size: 48px; inline-size: 52px"
                @click=${() => {
                  set.done = !set.done
                  redraw()
                }}>${checkIcon}</button>
            </li>`,
        )}
      </ol>
    </section>
    <section class="card"><div class="row"><div class="grow"><b>פרפר בכבלים</b><p class="quiet">3 סטים · סופר-סט עם הבא</p></div><span class="quiet num">0/3</span></div></section>
    <section class="card"><div class="row"><div class="grow"><b>מקבילים</b><p class="quiet">3 סטים</p></div><span class="quiet num">0/3</span></div></section>
  </main>
  <aside class="foot" role="timer" aria-label="מנוחה">
    <p class="grow"><span class="quiet">מנוחה</span><br><b class="num huge">1:04</b></p>
    <button class="button"><bdi dir="ltr">+15</bdi></button><button class="button main">דלג</button>
  </aside>`
