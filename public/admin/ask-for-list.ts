/** Asks the AI for a list. */
import { readJsonList } from '../../domain/read-json.ts'
import { type AiRequest, askAi } from '../shared/ai/ask-ai.ts'

const MAX_TOKENS = 4096

/** Returns undefined if the answer contains no list. Throws if the list is broken. */
export async function askForList(
  about: AiRequest['about'],
  content: AiRequest['messages'][number]['content'],
  max_tokens = MAX_TOKENS,
): Promise<unknown[] | undefined> {
  const { text } = await askAi({ about, max_tokens, messages: [{ role: 'user', content }] })
  return readJsonList(text)
}

/** Asks for a plan or a menu. Its errors are readable for the owner. `isEmpty` is the error for an empty list. */
export async function buildList(
  about: string,
  content: string | object[],
  isEmpty: string,
  max_tokens?: number,
): Promise<unknown[]> {
  const list = await askForList(about, content, max_tokens).catch((error) => {
    if (error instanceof SyntaxError) return undefined // cut off or broken: the error says nothing more helpful
    throw error
  })
  if (!list) throw new Error('תשובה לא תקינה מה-AI')
  if (!list.length) throw new Error(isEmpty)
  return list
}
