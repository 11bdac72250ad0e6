/**
 * Has the AI build a menu from a written request. Asks again once if the answer can't be parsed, and asks for one
 * correction if the totals miss the targets. Import it only when a build starts: the prompts are large.
 */
import { counted } from '../../../domain/numbers.ts'
import type { Foods } from '../../../domain/nutrition/foods.ts'
import { type DayTargets, type Meal, planSums } from '../../../domain/nutrition/menu.ts'
import {
  applyAgentAlternatives,
  normalizeAgentVariants,
  readMenuAnswer,
  retryPrompt,
  withUnderstood,
} from '../../../domain/nutrition/menu-answer.ts'
import { avoidedReport, avoidedWarnings } from '../../../domain/nutrition/menu-avoided.ts'
import {
  betterCorrection,
  correctionPrompt,
  macroDeviations,
  signedPercent,
} from '../../../domain/nutrition/menu-correction.ts'
import { buildMenuPrompt, type MenuPromptInput } from '../../../domain/nutrition/menu-prompt.ts'
import { type Understood, understoodWords } from '../../../domain/nutrition/menu-request.ts'
import type { Targets } from '../../../domain/nutrition/targets.ts'
import { type AiText, asOneList, parseAiJson } from '../../../domain/read-json.ts'
import { askAi } from '../ai/ask-ai.ts'
import { type Attachment, withFiles } from '../ai/attachments.ts'
import { withDeclared } from '../menu-editor/declared.ts'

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
  /** Words for what the trainee doesn't eat. */
  avoid: string[]
  /** Those that were known before. */
  avoidBefore: readonly string[]
  /** The end of a new menu is missing, so its sums are no targets. */
  isCut: boolean
  /** Text below the button that sums up the menu. */
  summary: string
  /** Whether the coach should look at something: a missed target, or a missing end. */
  isOff: boolean
  /** What to look at because of what the trainee doesn't eat. The editor shows it too, as long as it is so. */
  warnings: string[]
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
  say('Claude בונה תפריט...')
  const request: MenuPromptInput = {
    ...asked,
    request: await withDeclared(asked.request, about),
    foods,
    hasFile: files.length > 0,
  }
  // Alternative meals make the answer about twice as long.
  const answer = await ask(withFiles(buildMenuPrompt(request), files), asked.wantVariants ? 8192 : 4096)
  const { list, isCut } = await listIn(answer, ask, say)
  const read = readMenuAnswer(list, request, foods, isCut)
  const { understood, plan: meals, dayTargets, dropped, unreached } = read

  const { kind, targets, avoid } = understood
  // The targets follow from a menu that the coach has written, as from one that missed them before it was changed. The
  // meals that were cut off would be missing in the sums.
  const isFree =
    isCut ||
    kind === 'menu' ||
    (kind === 'change' && macroDeviations(asked.current, asked.targets).length > 0)
  const { plan, note } = isFree
    ? { plan: meals, note: '' }
    : await correctMenu(meals, targets, request, ask, say)
  const served = applyAgentAlternatives(plan, foods, avoid)
  const { plan: whole, kept } = normalizeAgentVariants(served.plan)
  // The same sums as above the menu. The first options alone may still miss the targets.
  const off = isFree ? [] : macroDeviations(whole, targets, planSums)
  return {
    plan: whole,
    understood,
    dayTargets,
    avoid,
    avoidBefore: asked.avoid ?? [],
    isCut: isCut && kind !== 'change',
    isOff: off.length > 0 || isCut,
    warnings: avoidedWarnings(whole, avoid, foods),
    summary: [
      `${understoodWords(understood)}\n`,
      `${isCut ? '⚠' : '✓'} ${counted(whole.length, 'ארוחה אחת', 'ארוחות')} · ${counted(served.count, 'חלופה אחת', 'חלופות')}`,
      kept ? ` · ${counted(kept, 'אופציה אחת', 'אופציות')}` : '',
      off.length || plan !== meals ? note : '',
      dropped ? ` · ${counted(dropped, 'שורה ריקה אחת הוסרה', 'שורות ריקות הוסרו')}` : '',
      off.length
        ? ` — שים לב: ${off.map(({ label, got, target }) => `${label} ${got}/${target}`).join(', ')}`
        : '',
      isCut ? `\n${kind === 'change' ? cutChange(unreached) : CUT_MENU}` : '',
      ...avoidedReport(avoid, read).map((line) => `\n${line}`),
    ].join(''),
  }
}

const CUT_MENU = 'סוף התפריט חסר, כי התשובה של ה-AI נקטעה. השלם ידנית או בנה שוב.'

/** The meals that the answer didn't reach stay as they were. */
const cutChange = (unreached: readonly string[]): string =>
  unreached.length
    ? `התשובה של ה-AI נקטעה. נשאר כפי שהיה: ${unreached.join(', ')}.`
    : 'התשובה של ה-AI נקטעה. בדוק שכל מה שביקשת נמצא בתפריט.'

/** Reads the answer, and asks once more if it can't be read. A second answer to one that was cut off lacks its end too. */
async function listIn(answer: AiText, ask: Ask, say: Say): Promise<ReturnType<typeof parseAiJson>> {
  try {
    return parseAiJson(answer, 'תפריט')
  } catch (unreadable) {
    const text = asOneList(answer.text)
    const wasCut =
      answer.isCut || text.lastIndexOf(']') < Math.max(text.lastIndexOf('['), text.lastIndexOf('}'))
    // Cut off before the first meal, there is nothing to repeat.
    if (wasCut && !text.includes('"meal"')) throw unreadable
    say('התשובה חזרה פגומה — מנסה שוב...')
    const second = await ask(retryPrompt(answer.text, String((unreadable as Error).cause)), 8192).catch(
      () => null,
    )
    if (second === null) throw unreadable
    const { list, isCut } = parseAiJson(second, 'תפריט')
    return { list: withUnderstood(list, text), isCut: isCut || wasCut }
  }
}

/** Returns the menu with a text about the outcome of the correction. */
async function correctMenu(
  plan: Meal[],
  targets: Targets,
  { request, foods }: MenuPromptInput,
  ask: Ask,
  say: Say,
): Promise<{ plan: Meal[]; note: string }> {
  const deviations = macroDeviations(plan, targets)
  if (!deviations.length) return { plan, note: '' }
  say(`מתקן סטייה: ${deviations.map(({ label, pct }) => `${label} ${signedPercent(pct)}`).join(', ')}...`)
  try {
    const answer = await ask(correctionPrompt(plan, deviations, targets, request), 4096)
    const better = betterCorrection(plan, parseAiJson(answer, 'תיקון').list, targets, foods)
    return better ? { plan: better, note: ' · מאקרו תוקן' } : { plan, note: ' · סטיית מאקרו נותרה' }
  } catch {
    return { plan, note: ' · תיקון המאקרו נכשל' }
  }
}
