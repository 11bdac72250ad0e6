/**
 * Has the AI build a menu from a written request. Asks again once if the answer can't be parsed, and asks for one
 * correction if the totals miss the targets. Import it only when a build starts: the prompts are large.
 */

import { counted } from '../../../domain/numbers.ts'
import type { Foods } from '../../../domain/nutrition/foods.ts'
import type { Meal } from '../../../domain/nutrition/menu.ts'
import {
  applyAgentAlternatives,
  betterCorrection,
  correctionPrompt,
  type Deviation,
  dropNonMeals,
  macroDeviations,
  normalizeAgentVariants,
  retryPrompt,
  signedPercent,
} from '../../../domain/nutrition/menu-answer.ts'
import { buildMenuPrompt, isPreserved, type MenuRequest } from '../../../domain/nutrition/menu-prompt.ts'
import { type Targets, targetsFor } from '../../../domain/nutrition/menu-request.ts'
import { parseAiJson } from '../../../domain/read-json.ts'
import { askAi } from '../ai/ask-ai.ts'
import { type Attachment, withFiles } from '../ai/attachments.ts'

interface Question extends Omit<MenuRequest, 'foods' | 'hasFile'> {
  files: readonly Attachment[]
  targets: Targets
}

export interface BuiltMenu {
  plan: Meal[]
  /** Text below the button that sums up the menu. */
  summary: string
  /** Whether the menu misses a target. */
  isOff: boolean
}

type Say = (how: string) => void

const ask = (content: string | object[], max_tokens: number) =>
  askAi({ max_tokens, messages: [{ role: 'user', content }] })

export async function buildMenu({ files, ...asked }: Question, foods: Foods, say: Say): Promise<BuiltMenu> {
  const targets = targetsFor(asked.request, asked.targets, asked.weight)
  const request: MenuRequest = { ...asked, targets, foods, hasFile: files.length > 0 }
  const isWritten = isPreserved(request)
  say(isWritten ? 'זוהה תפריט בבקשה — יישמר כלשונו...' : 'Claude בונה תפריט...')
  // Alternative meals make the answer about twice as long.
  const answer = await ask(withFiles(buildMenuPrompt(request), files), asked.wantVariants ? 8192 : 4096)
  const { plan: meals, dropped } = dropNonMeals(await read(answer, say))
  if (!meals.length) throw new Error('תפריט ריק')

  // A menu that the coach has written out is not corrected: the targets follow from it.
  const { plan, deviations, note } = isWritten
    ? { plan: meals, deviations: [], note: '' }
    : await correctMenu(meals, targets, say)
  const served = applyAgentAlternatives(plan, foods)
  const { plan: whole, kept } = normalizeAgentVariants(served.plan)
  const off = deviations.map(({ label, got, target }) => `${label} ${got}/${target}`)
  return {
    plan: whole,
    isOff: off.length > 0,
    summary: [
      `✓ ${counted(whole.length, 'ארוחה אחת', 'ארוחות')} · ${counted(served.added, 'חלופה אחת', 'חלופות')}`,
      kept ? ` · ${counted(kept, 'אופציה אחת', 'אופציות')}` : '',
      note,
      dropped ? ` · ${counted(dropped, 'שורה ריקה אחת הוסרה', 'שורות ריקות הוסרו')}` : '',
      off.length ? ` — שים לב: ${off.join(', ')}` : '',
    ].join(''),
  }
}

async function read(answer: string, say: Say): Promise<unknown[]> {
  try {
    return parseAiJson(answer, 'תפריט')
  } catch (unreadable) {
    say('התשובה חזרה פגומה — מנסה שוב...')
    const second = await ask(retryPrompt(answer), 8192).catch(() => null)
    if (second === null) throw unreadable
    return parseAiJson(second, 'תפריט')
  }
}

interface Checked {
  plan: Meal[]
  deviations: Deviation[]
  /** Text about the outcome of the correction. */
  note: string
}

async function correctMenu(plan: Meal[], targets: Targets, say: Say): Promise<Checked> {
  const deviations = macroDeviations(plan, targets)
  if (!deviations.length) return { plan, deviations, note: '' }
  say(`מתקן סטייה: ${deviations.map(({ label, pct }) => `${label} ${signedPercent(pct)}`).join(', ')}...`)
  try {
    const answer = parseAiJson(await ask(correctionPrompt(plan, deviations, targets), 4096), 'תיקון')
    const better = betterCorrection(plan, answer, targets)
    if (!better) return { plan, deviations, note: ' · סטיית מאקרו נותרה' }
    return { plan: better, deviations: macroDeviations(better, targets), note: ' · מאקרו תוקן' }
  } catch {
    return { plan, deviations, note: ' · תיקון המאקרו נכשל' }
  }
}
