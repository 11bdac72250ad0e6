/**
 * Has the AI build a menu from a written request. Asks again once if the answer can't be parsed, and asks for one
 * correction if the totals miss the targets. Import it only when a build starts: the prompts are large.
 */
import { counted } from '../../../domain/numbers.ts'
import type { Foods } from '../../../domain/nutrition/foods.ts'
import type { DayTargets, Meal } from '../../../domain/nutrition/menu.ts'
import {
  applyAgentAlternatives,
  normalizeAgentVariants,
  readMenuAnswer,
  retryPrompt,
} from '../../../domain/nutrition/menu-answer.ts'
import {
  betterCorrection,
  correctionPrompt,
  type Deviation,
  macroDeviations,
  signedPercent,
} from '../../../domain/nutrition/menu-correction.ts'
import { buildMenuPrompt, type MenuPromptInput } from '../../../domain/nutrition/menu-prompt.ts'
import { type Understood, understoodWords } from '../../../domain/nutrition/menu-request.ts'
import type { Targets } from '../../../domain/nutrition/targets.ts'
import { parseAiJson } from '../../../domain/read-json.ts'
import { type AiText, askAi } from '../ai/ask-ai.ts'
import { type Attachment, withFiles } from '../ai/attachments.ts'

interface Question extends Omit<MenuPromptInput, 'foods' | 'hasFile'> {
  /** The trainee's email. */
  about: string
  files: readonly Attachment[]
  targets: Targets
  current: readonly Meal[]
}

export interface BuiltMenu {
  plan: Meal[]
  understood: Understood
  /** Calorie targets for kinds of days. Undefined: those of the present menu stay. */
  dayTargets: DayTargets | null | undefined
  /** Text below the button that sums up the menu. */
  summary: string
  /** Whether the menu misses a target, or its end. */
  isOff: boolean
}

type Say = (how: string) => void

type Ask = (content: string | object[], max_tokens: number) => Promise<AiText>

export async function buildMenu(
  { about, files, ...asked }: Question,
  foods: Foods,
  say: Say,
): Promise<BuiltMenu> {
  const ask: Ask = (content, max_tokens) =>
    askAi({ about, max_tokens, messages: [{ role: 'user', content }] })
  const request: MenuPromptInput = { ...asked, foods, hasFile: files.length > 0 }
  say('Claude בונה תפריט...')
  // Alternative meals make the answer about twice as long.
  const answer = await ask(withFiles(buildMenuPrompt(request), files), asked.wantVariants ? 8192 : 4096)
  const { list, isCut } = await listIn(answer, ask, say)
  const read = readMenuAnswer(list, request, foods)
  const { understood, plan: meals, dayTargets, dropped } = read
  if (!meals.length) throw new Error('תפריט ריק')

  const { kind, targets } = understood
  // The targets follow from a menu that the coach has written, as from one that missed them before it was changed.
  const isFree =
    kind === 'menu' || (kind === 'change' && macroDeviations(asked.current, asked.targets).length > 0)
  const { plan, deviations, note } = isFree
    ? { plan: meals, deviations: [], note: '' }
    : await correctMenu(meals, targets, request, ask, say)
  const served = applyAgentAlternatives(plan, foods)
  const { plan: whole, kept } = normalizeAgentVariants(served.plan)
  const off = deviations.map(({ label, got, target }) => `${label} ${got}/${target}`)
  return {
    plan: whole,
    understood,
    dayTargets,
    isOff: off.length > 0 || isCut,
    summary: [
      `${understoodWords(understood)}\n`,
      `✓ ${counted(whole.length, 'ארוחה אחת', 'ארוחות')} · ${counted(served.count, 'חלופה אחת', 'חלופות')}`,
      kept ? ` · ${counted(kept, 'אופציה אחת', 'אופציות')}` : '',
      note,
      dropped ? ` · ${counted(dropped, 'שורה ריקה אחת הוסרה', 'שורות ריקות הוסרו')}` : '',
      off.length ? ` — שים לב: ${off.join(', ')}` : '',
      isCut ? `\n${kind === 'change' ? CUT_CHANGE : CUT_MENU}` : '',
    ].join(''),
  }
}

const CUT_MENU = 'סוף התפריט חסר, כי התשובה של ה-AI נקטעה. השלם ידנית או בנה שוב.'
/** What is missing in the answer stays as it was. */
const CUT_CHANGE = 'התשובה של ה-AI נקטעה, והארוחות האחרונות נשארו כפי שהיו.'

async function listIn(answer: AiText, ask: Ask, say: Say): Promise<{ list: unknown[]; isCut: boolean }> {
  const read = ({ text, isCut }: AiText) => ({ list: parseAiJson(text, 'תפריט'), isCut })
  try {
    return read(answer)
  } catch (unreadable) {
    say('התשובה חזרה פגומה — מנסה שוב...')
    const second = await ask(retryPrompt(answer.text), 8192).catch(() => null)
    if (second === null) throw unreadable
    return read(second)
  }
}

interface Checked {
  plan: Meal[]
  deviations: Deviation[]
  /** Text about the outcome of the correction. */
  note: string
}

async function correctMenu(
  plan: Meal[],
  targets: Targets,
  { request, foods }: MenuPromptInput,
  ask: Ask,
  say: Say,
): Promise<Checked> {
  const deviations = macroDeviations(plan, targets)
  if (!deviations.length) return { plan, deviations, note: '' }
  say(`מתקן סטייה: ${deviations.map(({ label, pct }) => `${label} ${signedPercent(pct)}`).join(', ')}...`)
  try {
    const { text } = await ask(correctionPrompt(plan, deviations, targets, request), 4096)
    const better = betterCorrection(plan, parseAiJson(text, 'תיקון'), targets, foods)
    if (!better) return { plan, deviations, note: ' · סטיית מאקרו נותרה' }
    return { plan: better, deviations: macroDeviations(better, targets), note: ' · מאקרו תוקן' }
  } catch {
    return { plan, deviations, note: ' · תיקון המאקרו נכשל' }
  }
}
