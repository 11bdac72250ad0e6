/** A request to the AI, prepared for the stand-in's answers. */
export interface AiRequest {
  /** The system text. Many requests have none, and put everything into their message. */
  system: string
  /** The turns of the conversation, oldest first. */
  turns: readonly Turn[]
  /** The text of the last turn. */
  text: string
  /** Whether a file or a photo is attached. The stand-in can't read it. */
  hasFile: boolean
}

interface Turn {
  role: string
  blocks: readonly Block[]
  text: string
}

interface Block {
  text?: string
  source?: { media_type?: string; data?: string }
}

/** Answers one kind of request: with a list, which is sent as JSON, or with text. */
export interface Kind {
  /** The name under which a spoilt answer to this kind can be ordered. */
  of: string
  /** How the system text begins, or the message if there is no system text. */
  begins: string
  answer(request: AiRequest): object[] | string
}

export function readRequest({ system, messages }: Record<string, unknown>): AiRequest {
  const turns = (Array.isArray(messages) ? messages : []).map(({ role, content }): Turn => {
    const blocks: Block[] = Array.isArray(content) ? content : [{ text: content ?? '' }]
    return {
      role,
      blocks,
      text: blocks
        .map(({ text = '' }) => text)
        .join('\n')
        .trim(),
    }
  })
  const last = turns.at(-1)
  return {
    system: typeof system === 'string' ? system : '',
    turns,
    text: last?.text ?? '',
    hasFile: !!last?.blocks.some(({ source }) => source),
  }
}
