/** Menus for trainees who have declared that they are pregnant. */
import type { Answer } from '../../../backend/client/client.ts'
import { declaresPregnancy } from '../../../domain/declared-health.ts'
import { mapAnswer } from '../../rows/reading.ts'
import { newestDeclaration } from '../ai/ask-ai.ts'

/** Whether a trainee has declared a pregnancy that may still last. */
export const isPregnant = async (email: string): Promise<Answer<boolean>> =>
  mapAnswer(await newestDeclaration(email), ([signed]) => !!signed && declaresPregnancy(signed))

/** Adds a declared pregnancy to a request for a menu, as if it had been written there. */
export async function withDeclared(request: string, email: string): Promise<string> {
  const { data, error } = await isPregnant(email)
  if (error) throw new Error(error.message)
  return data ? `${request}\nהיא בהיריון` : request
}
