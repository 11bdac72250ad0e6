/** Reading for work that nobody watches. */
import type { Answer } from '../../backend/client/client.ts'

/**
 * What was asked for. A failed read is not an empty one: it ends the run with status 500, or, caught, leaves
 * this person to the next run.
 */
export async function read<T>(question: PromiseLike<Answer<T>>): Promise<T> {
  const { data, error } = await question
  if (error) throw new Error(error.message)
  return data
}
