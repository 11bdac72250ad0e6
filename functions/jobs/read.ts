/** Reads data for jobs that nobody watches. */
import type { Answer } from '../../backend/client/client.ts'

/**
 * Returns the data, or throws. A failed read must not look like an empty one: it ends the run with status 500 or, if
 * caught, leaves this person to the next run.
 */
export async function read<T>(question: PromiseLike<Answer<T>>): Promise<T> {
  const { data, error } = await question
  if (error) throw new Error(error.message)
  return data
}
