/** Has the AI build a training plan from a written request. Import it only when a build starts: the prompt is large. */
import { parseAiJson } from '../../../domain/read-json.ts'
import type { LibraryExercise } from '../../../domain/training/exercise-library.ts'
import { type AnsweredPlan, readPlanAnswer } from '../../../domain/training/plan-answer.ts'
import {
  buildExerciseList,
  buildPlanPrompt,
  PLAN_TOKENS,
  templateSection,
} from '../../../domain/training/plan-prompt.ts'
import {
  allowedIn,
  readUnderstoodPlan,
  understoodPlanWords,
  withoutForbidden,
} from '../../../domain/training/plan-understood.ts'
import { askAi } from '../ai/ask-ai.ts'
import { type Attachment, withFiles } from '../ai/attachments.ts'

interface Question {
  /** The trainee's email. */
  about: string
  request: string
  /** Text with the chosen number of workouts a week and the emphasis. */
  pickerLine: string
  /** The coach's default week. The AI follows it unless the request describes another one. */
  template: string
  isForPowerlifting: boolean
  /** The trainee's injuries, from `injuryLines`. What they have declared is added to each request (ask-ai.ts). */
  health: string
  files: readonly Attachment[]
}

export interface BuiltPlan extends AnsweredPlan {
  /** Line that says what the AI has understood of the request. */
  understood: string
  /** Names of the exercises that were removed because the request forbids them. */
  removed: string[]
  /** The end of the plan is missing, because the answer became too long. */
  isCut: boolean
}

export async function buildPlan(
  { about, request, pickerLine, template, isForPowerlifting, health, files }: Question,
  library: readonly LibraryExercise[],
): Promise<BuiltPlan> {
  const prompt = buildPlanPrompt({
    prompt: request,
    pickerLine,
    templateSection: template && templateSection(template),
    exerciseList: buildExerciseList(files.length ? library : allowedIn(library, request), request),
    hasFile: files.length > 0,
    isForPowerlifting,
    health,
  })
  const content = withFiles(prompt, files)
  const answer = await askAi({ about, max_tokens: PLAN_TOKENS, messages: [{ role: 'user', content }] })
  const { list, isCut } = parseAiJson(answer, 'תוכנית אימון')
  const asked = { request, isForPowerlifting, hasTemplate: !!template, hasFile: files.length > 0 }
  const { understood, days: answered } = readUnderstoodPlan(list, asked)
  const plan = readPlanAnswer(answered, library)
  const { days, removed } = withoutForbidden(plan.days, understood.avoid, library)
  if (!days.length) throw new Error('תוכנית ריקה')
  return { ...plan, days, removed, isCut, understood: understoodPlanWords(understood) }
}
