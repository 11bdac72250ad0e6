/** Reads the body of a call to a server function. */
import { refuseManyValues } from '../body.ts'

/** The JSON body, or the error from parsing it. JSON that is not an object becomes an empty record. */
export type Sent = { record: Record<string, unknown> } | { error: unknown }

/** Returns null if the body is longer than `longest` bytes, without reading the rest of it. */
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
