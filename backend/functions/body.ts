/** Reads what came with a call of a server function. */
import { refuseManyValues } from '../body.ts'

/** A JSON body, or why it can't be read. JSON that is no record counts as an empty one. */
export type Sent = { record: Record<string, unknown> } | { error: unknown }

/** Null when the body is longer than allowed: the rest of it isn't even read. */
export async function readBody(request: Request, longest: number, mostValues?: number): Promise<Sent | null> {
  const parts: Uint8Array[] = []
  let size = 0
  for await (const part of request.body ?? []) {
    size += part.length
    if (size > longest) return null
    parts.push(part)
  }
  const json = new TextDecoder().decode(Buffer.concat(parts.splice(0)))
  refuseManyValues(json, mostValues)
  try {
    const content = JSON.parse(json)
    return { record: content && typeof content === 'object' && !Array.isArray(content) ? content : {} }
  } catch (error) {
    return { error }
  }
}
