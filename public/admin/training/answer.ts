/**
 * Builds a training plan from a written request with the AI. Loads with the first build, because the prompt is large.
 */
import type { LibraryExercise } from '../../../domain/training/exercise-library.ts'
import type { Day } from '../../../domain/training/plan.ts'
import { answeredRecords, withUnreadSets } from '../../../domain/training/plan-answer.ts'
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
import { type Attachment, withFiles } from '../../shared/ai/attachments.ts'
import { buildList } from '../ask-for-list.ts'
import { newConsoleExercise, toEditorDays } from './stored-days.ts'

interface Question {
  /** The trainee's email. */
  about: string
  request: string
  pickerLine: string
  /** The default week. The AI follows it unless the request describes another one. */
  template: string
  /** The trainee's injuries, from `injuryLines`. What they have declared is added to each request (ask-ai.ts). */
  health: string
  files: readonly Attachment[]
}

interface AnsweredPlan {
  days: Day[]
  /** Names of the exercises that were removed because the request forbids them. */
  removed: string[]
  /** Names of the exercises whose sets can't be read. They have the default ones. */
  unread: string[]
  /** Line that says what the AI has understood of the request. */
  understood: string
}

export async function buildPlan(
  { about, request, pickerLine, template, health, files }: Question,
  names: readonly LibraryExercise[],
): Promise<AnsweredPlan> {
  const prompt = buildPlanPrompt({
    prompt: request,
    pickerLine,
    templateSection: template && templateSection(template),
    exerciseList: buildExerciseList(files.length ? names : allowedIn(names, request), request),
    hasFile: files.length > 0,
    health,
  })
  const answer = await buildList(about, withFiles(prompt, files), 'תוכנית ריקה', PLAN_TOKENS)
  const asked = { request, isForPowerlifting: false, hasTemplate: !!template, hasFile: files.length > 0 }
  const { understood, days } = readUnderstoodPlan(answer, asked)
  const kept = withoutForbidden(daysOf(days, request), understood.avoid, names)
  if (!kept.days.length) throw new Error('תוכנית ריקה')
  return { ...kept, unread: withUnreadSets(days), understood: understoodPlanWords(understood) }
}

/**
 * Keeps only the fields of an exercise that are listed here, and only video links that the owner typed in the request.
 * The AI also reads attached photos, which could contain a malicious link.
 */
export function daysOf(answer: readonly unknown[], request: string): Day[] {
  const words = request.split(/[\s,()]+/) // whole words: the beginning of a link can be another site's address
  return toEditorDays(
    answeredRecords(answer).map(({ exercises, muscles, ...day }) => ({
      ...day,
      name: String(day.name || day.day || ''),
      muscles: Array.isArray(muscles) ? muscles.filter((muscle) => typeof muscle === 'string') : [],
      exercises: answeredRecords(exercises).map(
        ({ name, sets, sets_reps, description, notes, video_url, rest_time }) => ({
          ...newConsoleExercise(),
          name: String(name ?? ''),
          sets: [sets, sets_reps].find((text) => typeof text === 'string' && text) as string | undefined,
          description: String(description || notes || ''),
          video_url: words.find((word) => word === video_url) ?? '',
          rest_time: Number(rest_time) || 90,
        }),
      ),
    })),
  )
}
