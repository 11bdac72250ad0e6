/** Reads what came with a call of a server function. */

/** The whole body, or null when it is larger than allowed: then the rest of it is not even read. */
export async function readBody(request: Request, limit: number): Promise<Uint8Array<ArrayBuffer> | null> {
  if (Number(request.headers.get('content-length') ?? 0) > limit) return null
  const parts: Uint8Array[] = []
  let size = 0
  for await (const part of request.body ?? []) {
    size += part.length
    if (size > limit) return null
    parts.push(part)
  }
  const bytes = new Uint8Array(size)
  let place = 0
  for (const part of parts) {
    bytes.set(part, place)
    place += part.length
  }
  return bytes
}

/** The record in a JSON body; JSON of another kind holds no fields. Throws when it is not JSON. */
export function recordIn(bytes: Uint8Array): Record<string, unknown> {
  const content = JSON.parse(new TextDecoder().decode(bytes))
  return content && typeof content === 'object' && !Array.isArray(content) ? content : {}
}

export function recordOrEmpty(bytes: Uint8Array): Record<string, unknown> {
  try {
    return recordIn(bytes)
  } catch {
    return {}
  }
}
