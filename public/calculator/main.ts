/** The calorie calculator. It shows the result after each key press, and sends nothing anywhere. */
import { html, nothing, render, type TemplateResult } from 'lit-html'
import {
  type Body,
  calculate,
  type Goal,
  type Intensity,
  losesFat,
  type Sex,
  type Walking,
} from '../../domain/calorie-calculator.ts'
import { adviceAgainstFatLoss } from '../../domain/fat-loss.ts'
import { settings } from '../settings.ts'
import { readNumber, readWhole } from '../ui/numbers.ts'

/**
 * The first text of each entry is the button's bold name, the second its smaller explanation;
 * `choice` reads them by position. The keys go into `answers` and on to `calculate`, and `result`
 * shows the first text again as a chip.
 */
const GOALS = {
  cut: ['חיטוב', 'לרדת בשומן'],
  recomp: ['ריקומפוזיציה', 'שינוי גוף'],
  mass: ['מסה', 'לעלות בשריר'],
} as const
const SEXES = { m: ['גבר'], f: ['אישה'] } as const
const INTENSITIES = {
  // Marks keep the range's direction, because `ui/range.ts` would bring 25 KB of other pages' code with it.
  light: ['קלה', 'מכונות, \u{2066}8–15\u{2069} חזרות'],
  mod: ['בינונית', 'סקוואט, דדליפט'],
  hard: ['קשה', 'כבד, מנוחות קצרות'],
} as const
const UNITS = { steps: ['צעדים'], km: ['קילומטרים'] } as const
const DAYS = ['א׳', 'ב׳', 'ג׳', 'ד׳', 'ה׳', 'ו׳', 'ש׳']

/**
 * Prefills the field for the workout's length, and stands in when the typed length isn't within
 * 15–180. With "5" typed, the result is worked out for 60 minutes.
 */
const USUAL_MINUTES = 60

/** The answers, as typed. */
const answers = {
  goal: null as Goal | null,
  sex: null as Sex | null,
  int: 'mod' as Intensity,
  wmode: 'steps' as Walking,
  days: new Set<number>(),
  w: '',
  h: '',
  a: '',
  dur: String(USUAL_MINUTES),
  walk: '',
}

/** Returns the typed number if it is within the limits (inclusive), otherwise null. */
function within(typed: string, least: number, most: number, whole = false): number | null {
  // Both limits count: 35 and 250 pass as weights, 34 gives null. Null covers unreadable and out
  // of range alike, so callers look at the raw text to tell a blank field from a mistake.
  const value = whole ? readWhole(typed) : readNumber(typed)
  return value !== null && value >= least && value <= most ? value : null
}

/**
 * All later writes to `answers` go through here, because nothing watches that object: a value set
 * without `draw` would stay invisible until the next change.
 */
const change = (next: Partial<typeof answers>): void => {
  Object.assign(answers, next)
  draw()
}

/** Formats a whole number. The shared `number()` would bring 25 KB of other pages' code with it. */
const number = (value: number): string => value.toLocaleString('he-IL')

/**
 * Drawing again after each key press is cheap, and the input keeps its focus, because lit-html
 * updates only the parts whose values changed. The page must contain an element with the id
 * `page`.
 */
const draw = (): unknown => render(view(), document.getElementById('page')!)

/**
 * Works everything out anew from the typed texts, so no parsed number is stored that could
 * disagree with its field.
 */
function view(): TemplateResult {
  const w = within(answers.w, 35, 250)
  const h = within(answers.h, 120, 230)
  const a = within(answers.a, 16, 90)
  // Kilometres may have a fraction and end at 40; steps must be whole and end at 40,000.
  const walk = answers.wmode === 'km' ? within(answers.walk, 0, 40) : within(answers.walk, 0, 40_000, true)
  // Only a field with something in it can be a mistake; a blank one just holds the result back.
  // Typing "80" shows the weight's message after the "8", which is below 35, and removes it after
  // the "0".
  const mistakes = [
    answers.w.trim() && w === null && 'משקל בין 35 ל-250',
    answers.h.trim() && h === null && 'גובה בין 120 ל-230',
    answers.a.trim() && a === null && 'גיל בין 16 ל-90',
    answers.walk.trim() && walk === null && 'הליכה לא תקינה',
  ].filter(Boolean)
  const { goal, sex, int, wmode, days } = answers
  // Goal, sex, weight, height and age are all required before there is a result. Walking isn't: a
  // blank or invalid walk is passed on as null, and the result still appears.
  const body: Body | null =
    goal && sex && w !== null && h !== null && a !== null
      ? {
          goal,
          sex,
          w,
          h,
          a,
          n: days.size,
          dur: within(answers.dur, 15, 180) ?? USUAL_MINUTES,
          int,
          wmode,
          walk,
        }
      : null
  // Switching the unit of walking also empties the field, because the number would mean something
  // else: 8000 steps would turn into 8000 km, far over the limit of 40.
  return html`
    <div>
      ${step(
        '01',
        'מה המטרה שלך?',
        '',
        choice('מטרה', GOALS, goal, (goal) => change({ goal })),
      )}
      ${step(
        '02',
        'קצת עליך',
        '',
        html`
          ${choice('מין', SEXES, sex, (sex) => change({ sex }))}
          <div class="fields">
            ${field('משקל', 'ק״ג', '80', 'w')} ${field('גובה', 'ס״מ', '178', 'h')} ${field('גיל', 'שנים', '28', 'a')}
          </div>
          <p class="error" role="status" aria-live="polite">${mistakes.join(' · ')}</p>`,
      )}
      ${step(
        '03',
        'ימי אימון',
        'מסמנים את הימים שבהם מתאמנים',
        html`
          <div class="choices days" role="group" aria-label="ימי אימון">${DAYS.map(
            (name, day) =>
              html`<button type="button" class="chip" aria-pressed=${days.has(day)} @click=${() => toggle(day)}>${name}</button>`,
          )}</div>
          <div class="fields"><p>${days.size === 1 ? html`<b>אימון אחד</b>` : html`<b>${days.size}</b> אימונים`} בשבוע</p>${field('אורך אימון', 'דק׳', '60', 'dur')}</div>
          <h3>עצימות האימון</h3>
          ${choice('עצימות האימון', INTENSITIES, int, (int) => change({ int }))}`,
      )}
      ${step(
        '04',
        'הליכה יומית',
        'ממוצע ליום',
        html`
          ${choice('יחידת הליכה', UNITS, wmode, (wmode) => change({ wmode, walk: '' }))}
          ${wmode === 'km' ? field('הליכה', 'ק״מ', 'לדוגמה 6', 'walk') : field('הליכה', 'צעדים', 'לדוגמה 8000', 'walk')}
          <small class="quiet">שדה ריק נחשב 3,000 צעדים — יום רגיל בלי הליכה מיוחדת. 1,300 צעדים הם בערך קילומטר.</small>`,
      )}
    </div>
    <div class="result">
      <div class="stack" aria-live="polite">
        ${
          body
            ? result(body)
            : html`<p class="card quiet">ממלאים מטרה, מין, משקל, גובה וגיל, והתוצאה תופיע כאן.</p>`
        }
      </div>
      ${
        settings.homePage
          ? html`<a class="button main tall wide" href=${`${settings.homePage}#pricing`}>רוצה תפריט מלא? למסלולי הליווי</a>`
          : nothing
      }
    </div>`
}

/**
 * `delete` returns false if the day wasn't in the set, and only then is it added. A set holds a
 * day once, so the number of workouts stays within 0–7.
 */
function toggle(day: number): void {
  const days = new Set(answers.days)
  if (!days.delete(day)) days.add(day)
  change({ days })
}

const step = (label: string, title: string, hint: string, content: unknown): TemplateResult => html`
  <section class="card">
    <header class="head"><h2><small class="tone accent">${label}</small> ${title}</h2><small class="quiet">${hint}</small></header>
    ${content}
  </section>`

/**
 * The buttons appear in the order of the object's keys. `Object.entries` types keys as plain
 * strings, so the cast brings back `Key` for `choose`. While `chosen` is null, no button is
 * pressed.
 */
const choice = <Key extends string>(
  label: string,
  choices: Readonly<Record<Key, readonly string[]>>,
  chosen: Key | null,
  choose: (key: Key) => void,
): TemplateResult => html`
  <div class="choices" role="group" aria-label=${label}>${(
    Object.entries(choices) as [Key, readonly string[]][]
  ).map(
    ([key, [name, more]]) => html`
      <button type="button" class="chip" aria-pressed=${key === chosen} @click=${() => choose(key)}>
        <b>${name}</b>${more ? html`<small>${more}</small>` : nothing}
      </button>`,
  )}</div>`

/**
 * The answers that are kept as typed text. `field` writes a string under this name, so the set of
 * days and the chosen keys must stay out.
 */
type Field = 'w' | 'h' | 'a' | 'dur' | 'walk'

/**
 * Binds the property `.value`, not the attribute: once someone has typed, changing the attribute
 * no longer changes what an input shows, and emptying the walk would leave the old text on screen.
 */
const field = (label: string, unit: string, placeholder: string, name: Field): TemplateResult => html`
  <label class="field">
    <span class="label">${label}</span>
    <span class="number">
      <input
        class="input num" inputmode="decimal" dir="ltr" autocomplete="off" placeholder=${placeholder} .value=${answers[name]}
        @input=${(event: Event) => change({ [name]: (event.currentTarget as HTMLInputElement).value })}
      ><span class="unit">${unit}</span>
    </span>
  </label>`

/**
 * Needs a complete body. Protein and fat are the same on both kinds of day; only calories and
 * carbohydrates differ, which is why `day` takes just those two.
 */
function result(body: Body): TemplateResult {
  const found = calculate(body)
  const { n } = body
  const day = (title: string, mark: unknown, calories: number, carbs: number) => {
    // 4 and 9 are the calories in a gram. They set the widths in the bar, which shows shares of
    // energy and not of weight: 150 g of protein gets 600, 60 g of fat gets 540.
    const macros = [
      ['חלבון (גרם)', found.p, 4, 'accent'],
      ['פחמימות (גרם)', carbs, 4, 'cold'],
      ['שומן (גרם)', found.f, 9, 'warn'],
    ] as const
    // The training day glows. The rest day, which comes without a mark, glows only when there are
    // no workouts and it is the only card.
    return html`
      <section class=${`card ${mark === nothing && n ? '' : 'glow'}`}>
        <header class="head"><h2>${title}</h2>${mark}</header>
        <p><b class="num huge">${number(calories)}</b> קלוריות</p>
        <div class="share" aria-hidden="true">${macros.map(
          ([, grams, energy, tone]) => html`<i class=${tone} style=${`flex: ${grams * energy}`}></i>`,
        )}</div>
        <dl class="macros">${macros.map(
          ([name, grams, , tone]) =>
            html`<div><dt class=${tone}>${name}</dt><dd class="num">${grams}</dd></div>`,
        )}</dl>
      </section>`
  }
  // The length shown is the one used in the calculation, so it can differ from what is in the
  // field.
  const rows: [string, string][] = [
    ['מטבוליזם במנוחה', number(found.bmr)],
    ['בסיס יומי (×1.2)', number(found.base)],
    ['הליכה מעל 3,000 צעדים', `+${found.walk}`],
    [`אימון (${body.dur} דק׳, ${INTENSITIES[body.int][0]})`, `+${found.train}`],
    ['שריפה ביום אימון', number(found.tdT)],
    ['שריפה ביום מנוחה', number(found.tdR)],
  ]
  const goal = html`<span class="chip accent">${GOALS[body.goal][0]}</span>`
  // Is false for goals that don't lose fat, so no warning is drawn. The warning stands above the
  // result and doesn't replace it.
  const advice =
    losesFat(body.goal) && adviceAgainstFatLoss({ age: body.a, height: body.h, current_weight: body.w })
  // Without workouts only the rest day is shown, with seven only the training day, and with one to
  // six both.
  return html`
    ${advice ? html`<p class="card alarm warn">⚠️ ${advice}</p>` : nothing}
    ${n ? day('יום אימון', goal, found.kT, found.cT) : nothing}
    ${n < 7 ? day('יום מנוחה', nothing, found.kR, found.cR) : nothing}
    <section class="card">
      <p class="row"><span class="grow">ממוצע שבועי ליום</span><b>${number(found.wk)} קלוריות</b></p>
      <details>
        <summary>פירוק השריפה שלך</summary>
        <dl class="facts">${rows.map(([name, value]) => [html`<dt>${name}</dt>`, html`<dd class="num" dir="ltr">${value}</dd>`])}</dl>
      </details>
    </section>`
}

// Makes the page's own calculation callable from outside this module.
Object.assign(globalThis, { __qlCalc: calculate })
// Must stay below the constants: `view` uses `step`, `choice` and `field`, and calling it before
// they are initialised would throw.
draw()
