/** A request to the AI, as the stand-in's answers read it. */
export interface AiRequest {
  /** The system text. Many requests have none: all that they ask stands in their message. */
  system: string
  /** Its turns, oldest first. */
  turns: readonly Turn[]
  /** What the last turn says. */
  text: string
  /** A file or a photo lies beside the text. The stand-in can't see. */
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

/** Answers one kind of request: with a list, as JSON, or in words. */
export interface Kind {
  /** What a spoilt answer is asked for by. */
  of: string
  /** With these words the system text begins, or the message where there is none. */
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
