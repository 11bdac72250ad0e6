/** One request to the AI, whose answer is a list. */
import { readJsonList } from '../../domain/read-json.ts'
import { askAi } from '../shared/ai/ask-ai.ts'

const MOST_WORDS = 4096

/** Throws what a person can read. `isEmpty`: of a list without anything in it. */
export async function askForList(content: string | object[], isEmpty: string): Promise<unknown[]> {
  const answer = await askAi({ max_tokens: MOST_WORDS, messages: [{ role: 'user', content }] })
  let list: unknown[] | undefined
  try {
    list = readJsonList(answer)
  } catch {
    // Cut off, or broken: there is nothing to be told about it but that.
  }
  if (!list) throw new Error('תשובה לא תקינה מה-AI')
  if (!list.length) throw new Error(isEmpty)
  return list
}
