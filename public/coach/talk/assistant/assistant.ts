/** The assistant in the lobby: answers questions and runs commands. It matches words and uses no AI. */
import { html, nothing, type TemplateResult } from 'lit-html'
import { shownName } from '../../../../domain/address.ts'
import { sb } from '../../../backend.ts'
import { reading } from '../../../rows/reading.ts'
import { named } from '../../../shared/profile/order.ts'
import { ask } from '../../../ui/ask.ts'
import { press } from '../../../ui/button.ts'
import { dayMonth, time } from '../../../ui/dates.ts'
import { changed, update } from '../../../ui/draw.ts'
import { bindInput, textInput } from '../../../ui/field.ts'
import { loading } from '../../../ui/loading.ts'
import { recordOf } from '../../../ui/sections.ts'
import { soldThisMonth } from '../../panel/lobby/business.ts'
import { knowsTrainees, panel, type Trainee } from '../../state.ts'
import { forDays } from '../../trainee/freeze/freeze.ts'
import { loadAllTrainees, loadClients } from '../../trainees.ts'
import {
  ambiguous,
  answerTo,
  detailsOf,
  failure,
  findTrainees,
  notice,
  notUnderstood,
  notYet,
  type Said,
} from './answers.ts'
import './assistant.css'
import { freeze, remind, unfreeze } from './commands.ts'
import { FREEZE_DAYS, type Intent, intentOf } from './intent.ts'

/**
 * `markup` is a function because the box calls it on every render: a question is computed afresh,
 * a command gives back its finished result. `action` is set only for commands; it goes into the
 * log and makes the list of trainees load again.
 */
interface Answer {
  markup(): TemplateResult
  answer: string
  action?: 'reminder' | 'freeze' | 'unfreeze'
}

interface Box {
  question: string
  said: Answer | 'busy' | null
  /** The number of the newest question. Answers to earlier ones are not shown. */
  turn: number
  showsLog: boolean
}

/**
 * The view, `runAssistant`, `note` and `toggleAnswers` share this state by asking for it with the
 * same lobby object.
 */
const boxOf = recordOf((_lobby: object): Box => ({ question: '', said: null, turn: 0, showsLog: false }))

/**
 * A clicked text is interpreted just like a typed one, so each must match a pattern in intent.ts.
 */
const SUGGESTED = [
  'סיכום היום',
  'כמה לקוחות פעילים',
  'מי בסיכון',
  'מי חייב כסף',
  'הכנסה החודש',
  'מי לא נכנס שבוע',
]

export function assistantBox(lobby: object): TemplateResult {
  const box = boxOf(lobby)
  return html`
    <form class="row" @submit=${press(() => runAssistant(lobby))}>
      <div class="grow">${textInput({
        label: 'שאלה לעוזר הפאנל',
        placeholder: 'נסה: כמה לקוחות פעילים · מי חייב כסף · פרטי לקוח [שם]',
        ...bindInput(box, 'question'),
      })}</div>
      <button class="button">שאל</button>
    </form>
    <div class="chips asst-chips">${SUGGESTED.map(
      (text) =>
        html`<button type="button" class="chip" @click=${press(() => runAssistant(lobby, text))}>${text}</button>`,
    )}</div>
    <div class="asst-answer" aria-live="polite">${
      box.said === 'busy' ? loading('🤖 בודק...') : (box.said?.markup() ?? nothing)
    }</div>
    ${box.showsLog ? logView(lobby) : nothing}`
}

/**
 * Runs one question from start to end: marks the box busy, gets the answer, shows it, then logs
 * it. Blank input does nothing.
 */
async function runAssistant(lobby: object, preset?: string): Promise<void> {
  const box = boxOf(lobby)
  const question = (preset ?? box.question).trim()
  if (!question) return
  // Taken before the wait. If question 1 is still running when question 2 makes the turn 2, the
  // late answer 1 finds 1 ≠ 2 and isn't shown. It is still logged, and a command in it has still
  // run.
  const turn = ++box.turn
  update(box, { question: preset ?? box.question, said: 'busy' })
  // The commands report a refusal by throwing, and here it becomes an answer, so the box can't
  // stay busy. This answer has no `action`, so the list isn't loaded again after an error.
  const said = await assistantAnswer(question).catch(
    (error: Error): Answer => ({ markup: () => failure(error.message), answer: 'שגיאה' }),
  )
  if (turn === box.turn) box.said = said
  changed()
  void note(lobby, question, said)
  if (said.action) await loadClients()
}

/** Answers a question or runs a command. Independent of the box, so another input channel could use it too. */
async function assistantAnswer(question: string): Promise<Answer> {
  const intent = intentOf(question)
  switch (intent.kind) {
    case 'reminder':
    case 'freeze':
    case 'unfreeze': {
      // The command runs here, once, before the closure is made. The closure only returns the
      // stored markup; calling `forOne` inside it would send a reminder again with every render.
      const { markup, answer } = await forOne(intent)
      return { markup: () => markup, answer, action: intent.kind }
    }
    case 'details':
      return follows(() => {
        // Searches again on each render, so the details appear by themselves once the list has
        // loaded. Null means that the list isn't known yet, which differs from a search that found
        // nobody.
        const found = knowsTrainees() ? findTrainees(intent.who) : null
        if (!found) return notYet()
        if (found.length > 1) return ambiguous(found)
        return found[0] ? detailsOf(found[0]) : notUnderstood
      })
    default:
      // Only these two answers show the month's sales, so only they wait for them.
      if (intent.kind === 'revenue' || intent.kind === 'summary') await soldThisMonth.load(panel)
      return follows(() => answerTo(intent.kind))
  }
}

/**
 * Calls `say` once now for the log's text, and again on each render for the markup. The log
 * therefore keeps what was known at the time of asking, even if that was only that the data hadn't
 * loaded.
 */
const follows = (say: () => Said): Answer => ({ markup: () => say().markup, answer: say().answer })

type Command = Extract<Intent, { kind: 'reminder' | 'freeze' | 'unfreeze' }>

/** Runs a command. Needs all trainees: in a part of the list, another one may be the only match. */
async function forOne(intent: Command): Promise<Said> {
  const { error } = await loadAllTrainees()
  if (error) throw new Error(error.message)
  // `whole` is the other reading of the name. It exists only where the text allows two: an
  // attached ל or a bare number at the end.
  const whole = 'whole' in intent ? named(panel.clients, intent.whole!) : []
  const rest = named(panel.clients, intent.who)
  const isNumbered = intent.kind === 'freeze' && whole.length > 0
  // For "הקפא דנה 10", a trainee named "דנה 10" wins and is frozen for the default 14 days;
  // without one, "דנה" is frozen for 10. For "תזכורת ליאור", trainees named "ליאור" and "יאור" are
  // both kept, which makes the answer ambiguous. The set stops one trainee found by both readings
  // from counting twice.
  const meant = isNumbered ? whole : [...new Set([...whole, ...rest])]
  // Falls back to part of a name only if neither reading is a full match. Such a guess must be
  // confirmed below before anything happens.
  const found = meant.length ? meant : findTrainees(intent.who)
  if (!found.length) return { markup: notice(`לא נמצא לקוח בשם "${intent.who}"`), answer: 'לא נמצא' }
  if (found.length > 1) return ambiguous(found)
  const trainee: Trainee = found[0]!
  const days = intent.kind === 'freeze' && !isNumbered ? intent.days : FREEZE_DAYS
  // The coach may have meant somebody who isn't in the list.
  if (!meant.length && !(await isMeant(trainee, intent, days)))
    return { markup: notice('הפעולה בוטלה'), answer: 'בוטל' }
  if (intent.kind === 'reminder') return remind(trainee)
  return intent.kind === 'freeze' ? freeze(trainee, days) : unfreeze(trainee)
}

/**
 * The question names both the trainee found and the text typed, so the coach can compare them.
 * `days` matters only for a freeze.
 */
function isMeant(trainee: Trainee, { kind, who }: Command, days: number): Promise<boolean> {
  const name = shownName(trainee)
  const [question, yes] = {
    reminder: [`לשלוח תזכורת ל${name}?`, 'שלח תזכורת'],
    freeze: [`להקפיא את ${name} ${forDays(days)}?`, 'הקפא'],
    unfreeze: [`להפשיר את ${name}?`, 'הפשר'],
  }[kind]
  return ask(`${question}\nאין מתאמן בשם "${who}".`, { yes })
}

/** How much of an answer the log keeps, in characters. */
const LONGEST = 300

/** Adds the question to the log. Nothing waits for this, and a failure is ignored. */
async function note(lobby: object, query: string, { answer, action }: Answer): Promise<void> {
  await sb.from('assistant_log').insert({
    coach_email: panel.coachEmail,
    query,
    answer: [...answer].slice(0, LONGEST).join(''), // spreading keeps emoji whole
    action: action ?? null,
    channel: 'panel',
  })
  // Comes after the insert, so that an open log includes the question just asked.
  if (boxOf(lobby).showsLog) await log.load(lobby)
}

/**
 * The coach's newest 15 questions, from every channel.
 */
const log = reading((_lobby: object) =>
  sb
    .from('assistant_log')
    .select('id,query,channel,created_at')
    .eq('coach_email', panel.coachEmail)
    .order('created_at', 'desc')
    .limit(15),
)

/**
 * Loads the rows each time the log is opened, since questions asked while it was closed didn't
 * refresh it.
 */
export function toggleAnswers(lobby: object): void {
  const box = boxOf(lobby)
  box.showsLog = !box.showsLog
  if (box.showsLog) void log.load(lobby)
  changed()
}

/**
 * Names the channel only if it isn't `panel`, the value that `note` writes.
 */
const logView = (lobby: object): TemplateResult => html`
  <section class="stack tight asst-log">
    <h3>🕘 שאילתות אחרונות</h3>
    ${log.view(lobby, 'ההיסטוריה לא נטענה', (rows) =>
      rows.length
        ? rows.map(
            ({ query, created_at, channel }) => html`
              <p>• ${query} <small class="quiet">· ${dayMonth(created_at)}, ${time(created_at)}${
                channel === 'panel' ? nothing : ` · ${channel}`
              }</small></p>`,
          )
        : html`<p class="quiet">אין עדיין</p>`,
    )}
  </section>`
