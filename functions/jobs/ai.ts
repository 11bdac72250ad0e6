/** Sends a server function's own question to the AI service. */
import { type Call, FunctionError } from '../function.ts'

interface AiRequest {
  model: 'claude-haiku-4-5-20251001' | 'claude-sonnet-4-6'
  max_tokens: number
  system: string
  messages: { role: 'user' | 'assistant'; content: string | object[] }[]
}

interface AiReply {
  /** The first text block. Empty if there is none. */
  text: string
  inputTokens: number
  outputTokens: number
}

/** If the service refuses, throws a refusal with status 502 and the start of the service's message. */
export async function askAi({ outside }: Pick<Call, 'outside'>, request: AiRequest): Promise<AiReply> {
  const answer = await outside.ai(JSON.stringify(request))
  if (!answer.ok) throw new FunctionError(502, `AI error: ${(await answer.text()).slice(0, 300)}`)
  const { content, usage } = (await answer.json()) as {
    content?: { type: string; text?: string }[]
    usage?: { input_tokens?: number; output_tokens?: number }
  }
  return {
    text: content?.find(({ type }) => type === 'text')?.text ?? '',
    inputTokens: usage?.input_tokens ?? 0,
    outputTokens: usage?.output_tokens ?? 0,
  }
}
