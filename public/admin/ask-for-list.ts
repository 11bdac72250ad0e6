/** One request to the AI, whose answer is a list. */
import { readJsonList } from '../../domain/read-json.ts'
import { askAi } from '../shared/ai/ask-ai.ts'

const MOST_WORDS = 4096

/** Nothing where there is none in the answer; a broken one throws. */
export const askForList = async (content: string | object[]): Promise<unknown[] | undefined> =>
  readJsonList(await askAi({ max_tokens: MOST_WORDS, messages: [{ role: 'user', content }] }))

/** For a plan or a menu. Throws what a person can read. `isEmpty`: of a list without anything in it. */
export async function buildList(content: string | object[], isEmpty: string): Promise<unknown[]> {
  const list = await askForList(content).catch((error) => {
    if (error instanceof SyntaxError) return undefined // cut off, or broken: there is no more to be told about it
    throw error
  })
  if (!list) throw new Error('תשובה לא תקינה מה-AI')
  if (!list.length) throw new Error(isEmpty)
  return list
}
