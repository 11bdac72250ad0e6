/** Has the AI build a training plan from a written request. Import it only when a build starts: the prompt is large. */
import { parseAiJson } from '../../../domain/read-json.ts'
import type { LibraryExercise } from '../../../domain/training/exercise-library.ts'
import type { Day } from '../../../domain/training/plan.ts'
import { type AnsweredPlan, readPlanAnswer } from '../../../domain/training/plan-answer.ts'
import {
  buildExerciseList,
  buildPlanPrompt,
  exampleNames,
  PLAN_TOKENS,
  templateSection,
} from '../../../domain/training/plan-prompt.ts'
import {
  allowedIn,
  readUnderstoodPlan,
  understoodPlanWords,
  withoutForbidden,
} from '../../../domain/training/plan-understood.ts'
import { withWrittenWeights } from '../../../domain/training/written-weights.ts'
import { AiRefusal, askAi } from '../ai/ask-ai.ts'
import { type Attachment, withFiles } from '../ai/attachments.ts'
import { ASKS_FOR_CHANGE } from './change.ts'

export interface Question {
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
  /** Whether the trainee already has a plan. The request may then mean to change that, and nothing is built. */
  hasPlan: boolean
}

type Library = readonly LibraryExercise[]

export interface BuiltPlan extends AnsweredPlan, Kept {
  /** The end of the plan is missing, because the answer became too long. */
  isCut: boolean
}

export async function buildPlan(question: Question, library: Library): Promise<BuiltPlan> {
  const content = contentOf(question, library)
  const messages = [{ role: 'user' as const, content }]
  const answer = await askAi({ about: question.about, max_tokens: PLAN_TOKENS, messages })
  const { list, isCut } = parseAiJson(answer, 'תוכנית אימון')
  return { ...readPlan(list, question, library, (days) => readPlanAnswer(days, library)), isCut }
}

/** Returns the content of the message to the AI. */
export function contentOf(question: Question, library: Library): string | object[] {
  const { request, pickerLine, template, isForPowerlifting, health, files, hasPlan } = question
  const exercises = files.length ? library : allowedIn(library, request)
  const prompt = buildPlanPrompt({
    prompt: request,
    pickerLine,
    templateSection: template && templateSection(template),
    exerciseList: buildExerciseList(exercises, request),
    example: exampleNames(exercises, request),
    hasFile: files.length > 0,
    hasPlan,
    isForPowerlifting,
    health,
  })
  return withFiles(prompt, files)
}

interface Kept {
  days: Day[]
  /** Names of the exercises that were removed because the request forbids them. */
  removed: string[]
  /** Line that says what the AI has understood of the request. */
  understood: string
}

/** Reads an answer, without what the request forbids. `read` converts the answered days. Throws if none are left. */
export function readPlan<Plan extends { days: Day[] }>(
  answer: readonly unknown[],
  { request, isForPowerlifting, template, files, hasPlan }: Question,
  library: Library,
  read: (days: readonly unknown[]) => Plan,
): Plan & Kept {
  const hasFile = files.length > 0
  const asked = { request, isForPowerlifting, hasTemplate: !!template, hasFile, hasPlan }
  const { understood, days: answered } = readUnderstoodPlan(answer, asked)
  if (understood.isChange) throw new AiRefusal(ASKS_FOR_CHANGE)
  const plan = read(answered)
  const weighed = hasFile ? withWrittenWeights(plan.days, answered) : plan.days
  const { days, removed } = withoutForbidden(weighed, understood.avoid, library)
  if (!days.length) throw new Error('תוכנית ריקה')
  return { ...plan, days, removed, understood: understoodPlanWords(understood) }
}
