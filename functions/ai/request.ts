/**
 * Limits AI requests to what the pages send: one model, answers up to a menu's length, text, photos and documents. The
 * body may come from anybody, so the request is rebuilt from known fields.
 */
import { FunctionError } from '../function.ts'

const MODEL = 'claude-sonnet-4-6'
/** In tokens: enough for a week's menu with its options. */
const LONGEST_ANSWER = 8192
/** All text together, in characters. The longest real request, a menu sent back for correction, has a third of it. */
const MOST_LETTERS = 100_000
const MOST_BLOCKS = 100

export function pagesRequest({ model, max_tokens, system, messages }: Record<string, unknown>): object {
  if (model !== MODEL) throw notOurs('model')
  if (!Number.isInteger(max_tokens) || Number(max_tokens) < 1 || Number(max_tokens) > LONGEST_ANSWER) {
    throw notOurs('max_tokens')
  }
  if (!Array.isArray(messages) || !messages.length) throw notOurs('messages')
  let letters = 0
  let blocks = 0
  const checkedText = (text: unknown): string => {
    if (typeof text !== 'string') throw notOurs('text')
    letters += text.length
    if (letters > MOST_LETTERS) throw new FunctionError(413, 'הבקשה ל-AI ארוכה מדי')
    return text
  }
  const block = (given: Record<string, unknown> | null): object => {
    if (++blocks > MOST_BLOCKS) throw notOurs('content')
    if (given?.type === 'text') return { type: 'text', text: checkedText(given.text) }
    const { type, media_type, data } = (given?.source ?? {}) as Record<string, unknown>
    const isFile = (given?.type === 'image' || given?.type === 'document') && type === 'base64'
    if (!isFile || typeof media_type !== 'string' || typeof data !== 'string') throw notOurs('content')
    return { type: given.type, source: { type, media_type, data } }
  }
  return {
    model,
    max_tokens,
    ...(system !== undefined && { system: checkedText(system) }),
    messages: messages.map((message) => {
      const { role, content } = (message ?? {}) as Record<string, unknown>
      if (role !== 'user' && role !== 'assistant') throw notOurs('role')
      return { role, content: Array.isArray(content) ? content.map(block) : checkedText(content) }
    }),
  }
}

const notOurs = (what: string) => new FunctionError(400, `Unsupported AI request: ${what}`)
