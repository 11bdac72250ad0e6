/** A chat with an AI dietitian that suggests what else to eat today, and estimates a meal from its photo. */
import { html, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { currentDay } from '../../../../domain/calendar.ts'
import { fatLossRule } from '../../../../domain/fat-loss.ts'
import { heldIn } from '../../../../domain/nutrition/avoided-foods.ts'
import { eatenMeals } from '../../../../domain/nutrition/eaten.ts'
import type { Values } from '../../../../domain/nutrition/menu.ts'
import { avoidedRule } from '../../../../domain/nutrition/menu-avoided.ts'
import {
  type AiAnswer,
  type AiRequest,
  readText,
  refusalIn,
  sendToAi,
  withoutHalfLine,
} from '../../../shared/ai/ask-ai.ts'
import { base64Of } from '../../../shared/ai/attachments.ts'
import { markedText } from '../../../shared/ai/marked-text.ts'
import { shrinkPhoto } from '../../../shared/photos/shrink-photo.ts'
import { press } from '../../../ui/button.ts'
import { chooseFiles } from '../../../ui/choose-file.ts'
import { time } from '../../../ui/dates.ts'
import { redraw } from '../../../ui/draw.ts'
import { cameraIcon } from '../../../ui/icons.ts'
import { openSheet } from '../../../ui/sheet.ts'
import { avoidedFoods, menu, nutritionPlanLocal } from '../../read.ts'
import { app, type Today } from '../../state.ts'
import { eatenFoods, getRemaining } from '../day/day.ts'
import { foodItems, recipes } from '../day/libraries.ts'
import { tilesOf } from '../day/menu-day.ts'
import './chat.css'
import { type MealLeft, mealsLeft } from './meals-left.ts'
import { chatSystem, greeting, photoSystem } from './requests.ts'

interface Message {
  role: 'user' | 'bot'
  text: string
  /** A placeholder for an answer that hasn't arrived yet. */
  waiting?: true
}

/** Kept while the page is open. */
let aiChatHistory: readonly Message[] = []
let typed = ''

/** The day on which the chat was opened. */
let opened: Today

export function openAiChat(today: Today): void {
  opened = today
  if (!aiChatHistory.length) aiChatHistory = [{ role: 'bot', text: greeting(remaining()) }]
  openSheet({ title: '🤖 עוזר תזונה AI', layout: 'side' }, view)
  showNewest()
}

/** Asked for each message, because the chat may stay open past midnight. */
function dayNow(): Today {
  const date = currentDay()
  return opened.date === date ? opened : { date }
}
const remaining = (): Values => getRemaining(dayNow())

function mealsToCome(): MealLeft[] {
  const today = dayNow()
  const planned = tilesOf(today).filter(({ isEaten, isEmpty }) => !isEaten && !isEmpty)
  return mealsLeft({
    left: remaining(),
    planned: planned.map(({ meal, planned }) => ({ name: meal.meal, values: planned })),
    hasMenu: nutritionPlanLocal().length > 0,
    logged: eatenMeals(eatenFoods(today.date)).flatMap(({ title, fromMenu }) => (fromMenu ? [] : title)),
    hour: new Date().getHours(),
  })
}

const view = (): TemplateResult => html`
  <div id="food-chat">
    <div role="log"><ol>
      ${aiChatHistory.map(({ role, text, waiting }) => html`<li class=${role}>${waiting ? '⏳ חושב...' : role === 'bot' ? markedText(text) : text}</li>`)}
    </ol></div>
    <footer>
      <form class="row" @submit=${press(sendQuestion)}>
        <button
          type="button" class="button icon" title="צלם ארוחה — AI יחשב קלוריות" aria-label="צלם ארוחה — AI יחשב קלוריות"
          @click=${choosePhoto}
        >${cameraIcon}</button>
        <input
          class="input grow" autocomplete="off" autofocus enterkeyhint="send" aria-label="שאל את עוזר התזונה"
          placeholder="שאל את עוזר התזונה..." .value=${live(typed)} @input=${keepTyped}
        >
        <button class="button main">שלח</button>
      </form>
    </footer>
  </div>`

function keepTyped({ currentTarget }: Event): void {
  typed = (currentTarget as HTMLInputElement).value
}

function showNewest(): void {
  redraw()
  document.querySelector('#food-chat li:last-child')?.scrollIntoView({ block: 'end' })
}

function addMessages(...messages: Message[]): void {
  aiChatHistory = [...aiChatHistory, ...messages]
  showNewest()
}

/** Shows an answer and removes all placeholders. Answers appear in the order in which they arrive. */
function answer(text: string): void {
  aiChatHistory = aiChatHistory.filter(({ waiting }) => !waiting)
  addMessages({ role: 'bot', text })
}

const waiting: Message = { role: 'bot', text: '', waiting: true }

/** Sends the typed message. The trainee may send another one before the answer arrives. */
function sendQuestion(): void {
  const text = typed.trim()
  if (!text) return
  typed = ''
  addMessages({ role: 'user', text }, waiting)
  void askForMeal()
}

/** How many of the last messages the AI gets. */
const TURNS = 10

async function askForMeal(): Promise<void> {
  const turns: AiRequest['messages'] = aiChatHistory
    .filter(({ waiting }) => !waiting)
    .slice(-TURNS)
    .map(({ role, text }) => ({ role: role === 'bot' ? 'assistant' : 'user', content: text }))
  const [foods, meals] = await Promise.all([foodItems.answer(app), recipes.answer(app), menu.answer(app)])
  const avoid = avoidedFoods()
  const isEaten = ({ name, ingredients }: { name: string; ingredients?: string[] | null }) =>
    [name, ...(ingredients ?? [])].every((food) => heldIn(food, avoid) !== 'surely')
  const body: AiRequest = {
    about: app.currentEmail,
    max_tokens: 900,
    system: chatSystem({
      left: remaining(),
      meals: mealsToCome(),
      time: time(new Date()),
      gender: app.clientData?.gender,
      foods: foods.data?.filter(isEaten) ?? null,
      recipes: meals.data?.filter(isEaten) ?? null,
    }),
    // The AI service may refuse a conversation that starts with the assistant, as this one does with its greeting.
    messages: [{ role: 'user', content: 'היי' }, ...turns],
  }
  answer(await ask(body, 'שגיאה בקבלת תשובה', 'שגיאה בחיבור לסוכן. נסה שוב.'))
}

async function choosePhoto(): Promise<void> {
  const [photo] = await chooseFiles({ accept: 'image/*', byCamera: true })
  if (photo) await analyzeFoodPhoto(photo)
}

async function analyzeFoodPhoto(photo: File): Promise<void> {
  addMessages({ role: 'user', text: '📷 [תמונת ארוחה]' }, waiting)
  const failed = 'שגיאה בניתוח התמונה. נסה שוב.'
  const small = await shrinkPhoto(photo, { longest: 1024, type: 'image/jpeg', quality: 0.8 })
  if (!small) return answer(failed)
  const source = { type: 'base64', media_type: 'image/jpeg', data: await base64Of(small) }
  const content = [
    { type: 'image', source },
    { type: 'text', text: 'חשב את הערכים התזונתיים של הארוחה בתמונה.' },
  ]
  const body: AiRequest = {
    about: app.currentEmail,
    max_tokens: 500,
    system: photoSystem(remaining(), app.clientData?.gender),
    messages: [{ role: 'user', content }],
  }
  answer(await ask(body, 'שגיאה בניתוח התמונה', failed))
}

/** How long to wait for an answer, in seconds. */
const TIMEOUT = 90

/**
 * Returns the answer's text, `empty` if it has none, or `failed` if the request failed. Also fails if the menu can't be
 * loaded: it says what the trainee is allergic to.
 */
async function ask(request: AiRequest, empty: string, failed: string): Promise<string> {
  try {
    const { data, error } = await menu.answer(app)
    if (error) return failed
    const rules = [request.system, avoidedRule(data.avoid), fatLossRule(app.clientData!)]
    const system = rules.filter(Boolean).join('\n\n')
    const response = await sendToAi({ ...request, system }, TIMEOUT)
    const answer = (await response.json()) as AiAnswer
    return withoutHalfLine(readText(answer)) || refusalIn(answer) || empty
  } catch {
    return failed
  }
}
