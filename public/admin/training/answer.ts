/**
 * Builds a training plan from a written request with the AI. Loads with the first build, because the prompt is large.
 */
import type { LibraryExercise } from '../../../domain/training/exercise-library.ts'
import type { Day } from '../../../domain/training/plan.ts'
import { answeredRecords, withUnreadSets } from '../../../domain/training/plan-answer.ts'
import { PLAN_TOKENS } from '../../../domain/training/plan-prompt.ts'
import { contentOf, type Question, readPlan } from '../../shared/plan-builder/answer.ts'
import { buildList } from '../ask-for-list.ts'
import { newConsoleExercise, toEditorDays } from './stored-days.ts'

export async function buildPlan(question: Question, names: readonly LibraryExercise[]) {
  const content = contentOf(question, names)
  const answer = await buildList(question.about, content, 'תוכנית ריקה', PLAN_TOKENS)
  return readPlan(answer, question, names, (days) => ({
    days: daysOf(days, question.request),
    unread: withUnreadSets(days),
  }))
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
