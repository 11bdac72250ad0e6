/** The calculator: what is asked, and what comes of it at each key press. Nothing leaves the page. */
import { html, nothing, render, type TemplateResult } from 'lit-html'
import {
  type Body,
  calculate,
  type Goal,
  type Intensity,
  type Sex,
  type Walking,
} from '../../domain/calorie-calculator.ts'

const GOALS = {
  cut: ['חיטוב', 'לרדת בשומן'],
  recomp: ['ריקומפוזיציה', 'שינוי גוף'],
  mass: ['מסה', 'לעלות בשריר'],
} as const
const SEXES = { m: ['גבר'], f: ['אישה'] } as const
const INTENSITIES = {
  light: ['קלה', 'מכונות, 8–15 חזרות'],
  mod: ['בינונית', 'סקוואט, דדליפט'],
  hard: ['קשה', 'כבד, מנוחות קצרות'],
} as const
const UNITS = { steps: ['צעדים'], km: ['קילומטרים'] } as const
const DAYS = ['א׳', 'ב׳', 'ג׳', 'ד׳', 'ה׳', 'ו׳', 'ש׳']

const USUAL_MINUTES = 60

/** As typed. */
const asked = {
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

/** Both ends count; a comma is a decimal point. Null: nothing typed, or nothing that counts. */
function within(text: string, least: number, most: number): number | null {
  const value = Number(text.trim().replace(',', '.'))
  return text.trim() && value >= least && value <= most ? value : null
}

const change = (next: Partial<typeof asked>): void => {
  Object.assign(asked, next)
  draw()
}

const number = (value: number): string => value.toLocaleString('he-IL')

const draw = (): unknown => render(view(), document.getElementById('page')!)

function view(): TemplateResult {
  const w = within(asked.w, 35, 250)
  const h = within(asked.h, 120, 230)
  const a = within(asked.a, 16, 90)
  const walk = within(asked.walk, 0, asked.wmode === 'km' ? 40 : 40_000)
  const mistakes = [
    asked.w && w === null && 'משקל בין 35 ל-250',
    asked.h && h === null && 'גובה בין 120 ל-230',
    asked.a && a === null && 'גיל בין 16 ל-90',
    asked.walk && walk === null && 'הליכה לא תקינה',
  ].filter(Boolean)
  const { goal, sex, int, wmode, days } = asked
  const body: Body | null =
    goal && sex && w !== null && h !== null && a !== null
      ? {
          goal,
          sex,
          w,
          h,
          a,
          n: days.size,
          dur: within(asked.dur, 15, 180) ?? USUAL_MINUTES,
          int,
          wmode,
          walk,
        }
      : null
  return html`
    <div class="steps">
      ${step(
        '01',
        'מה המטרה שלך?',
        choice('מטרה', GOALS, goal, (goal) => change({ goal })),
      )}
      ${step(
        '02',
        'קצת עליך',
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
        html`
          <p class="quiet">מסמנים את הימים שבהם מתאמנים</p>
          <div class="chips days">${DAYS.map(
            (name, day) =>
              html`<button type="button" class="chip" aria-pressed=${days.has(day)} @click=${() => toggle(day)}>${name}</button>`,
          )}</div>
          <div class="fields">${field('אורך אימון', 'דק׳', '60', 'dur')}<p>${days.size} אימונים בשבוע</p></div>
          <h3>עצימות האימון</h3>
          ${choice('עצימות האימון', INTENSITIES, int, (int) => change({ int }))}`,
      )}
      ${step(
        '04',
        'הליכה יומית',
        html`
          <p class="quiet">ממוצע ליום</p>
          ${choice('יחידת הליכה', UNITS, wmode, (wmode) => change({ wmode, walk: '' }))}
          <div class="fields">
            ${field('הליכה', wmode === 'km' ? 'ק״מ' : 'צעדים', wmode === 'km' ? 'לדוגמה 6' : 'לדוגמה 8000', 'walk')}
          </div>
          <p class="quiet">שדה ריק נחשב 3,000 צעדים — יום רגיל בלי הליכה מיוחדת. 1,300 צעדים הם בערך קילומטר.</p>`,
      )}
    </div>
    <section class="card result" aria-live="polite">
      ${body ? result(body) : html`<p class="quiet">ממלאים מטרה, מין, משקל, גובה וגיל, והתוצאה תופיע כאן.</p>`}
    </section>`
}

function toggle(day: number): void {
  const days = new Set(asked.days)
  if (!days.delete(day)) days.add(day)
  change({ days })
}

const step = (place: string, title: string, content: unknown): TemplateResult => html`
  <section class="card"><h2><small class="tone accent">${place}</small> ${title}</h2>${content}</section>`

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

type Field = 'w' | 'h' | 'a' | 'dur' | 'walk'

const field = (label: string, unit: string, placeholder: string, name: Field): TemplateResult => html`
  <label class="field">
    <span class="label">${label} <small class="quiet">${unit}</small></span>
    <input
      class="input num" inputmode="decimal" dir="ltr" autocomplete="off" placeholder=${placeholder} .value=${asked[name]}
      @input=${(event: Event) => change({ [name]: (event.currentTarget as HTMLInputElement).value })}
    >
  </label>`

function result(body: Body): TemplateResult {
  const found = calculate(body)
  const { n } = body
  const day = (title: string, calories: number, carbs: number) => html`
    <div class="day">
      <p>${title} <small class="quiet">${GOALS[body.goal][0]}</small></p>
      <p><b class="num giant">${number(calories)}</b> קלוריות</p>
      <div class="share" aria-hidden="true">
        <i style=${`flex: ${found.p * 4}`}></i><i style=${`flex: ${carbs * 4}`}></i><i style=${`flex: ${found.f * 9}`}></i>
      </div>
      <dl>
        <div><dt>חלבון (גרם)</dt><dd class="num">${found.p}</dd></div>
        <div><dt>פחמימות (גרם)</dt><dd class="num">${carbs}</dd></div>
        <div><dt>שומן (גרם)</dt><dd class="num">${found.f}</dd></div>
      </dl>
    </div>`
  const rows: [string, string][] = [
    ['מטבוליזם במנוחה', number(found.bmr)],
    ['בסיס יומי (×1.2)', number(found.base)],
    ['הליכה מעל 3,000 צעדים', `+${found.walk}`],
    [`אימון (${body.dur} דק׳, ${INTENSITIES[body.int][0]})`, `+${found.train}`],
    ['שריפה ביום אימון', number(found.tdT)],
    ['שריפה ביום מנוחה', number(found.tdR)],
  ]
  return html`
    ${n ? day('יום אימון', found.kT, found.cT) : nothing}
    ${n < 7 ? day('יום מנוחה', found.kR, found.cR) : nothing}
    <p class="row"><span class="grow">ממוצע שבועי ליום</span><b>${number(found.wk)} קלוריות</b></p>
    <details>
      <summary>פירוק השריפה שלך</summary>
      <dl class="burnt">${rows.map(([name, value]) => html`<div><dt>${name}</dt><dd class="num" dir="ltr">${value}</dd></div>`)}</dl>
    </details>`
}

Object.assign(globalThis, { __qlCalc: calculate })
draw()
