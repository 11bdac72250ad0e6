/**
 * Parses the JSON list in an AI's answer, from the first "[" to the last "]", and ignores the text around it. Returns
 * undefined when there is no list. Throws on invalid JSON and doesn't try to repair it.
 */
export function readJsonList(answer: string): unknown[] | undefined {
  const start = answer.indexOf('[')
  const end = answer.lastIndexOf(']')
  return start >= 0 && end > start ? JSON.parse(answer.slice(start, end + 1)) : undefined
}

/**
 * Parses the JSON list in an AI's answer that the coach has paid for. Repairs unescaped quotes, and keeps the complete
 * records of an answer that was cut off. Throws when the list is missing or empty. `label` names the requested thing in
 * the error message.
 */
export function parseAiJson(answer: string, label: string): unknown[] {
  const start = answer.indexOf('[')
  if (start < 0) throw new Error(`ה-AI לא החזיר ${label} בפורמט צפוי`)
  const body = answer.slice(start)
  for (const reading of [body, repairJson(body), salvageJson(body)]) {
    const list = parsed(reading)
    if (Array.isArray(list) && list.length) return list
  }
  throw new Error('התשובה מה-AI לא תקינה')
}

function parsed(text: string | null): unknown {
  try {
    return text && JSON.parse(text)
  } catch {
    return null
  }
}

/**
 * Escapes quotes inside a text, as in `"פיתה 15 ס"מ"`, and removes trailing commas. A quote ends the text only when
 * a comma, colon, closing bracket or the end follows.
 */
function repairJson(text: string): string {
  let repaired = ''
  let isInside = false
  for (let i = 0; i < text.length; i++) {
    const character = text[i]!
    if (character === '\\') {
      repaired += character + (text[++i] ?? '')
    } else if (character !== '"') {
      repaired += character
    } else if (isInside && !endsText(text, i + 1)) {
      repaired += '\\"'
    } else {
      isInside = !isInside
      repaired += character
    }
  }
  return repaired.replace(/,(?=\s*[}\]])/g, '')
}

const AFTER_TEXT = /\s*(?:[,}\]:]|$)/y

function endsText(text: string, from: number): boolean {
  AFTER_TEXT.lastIndex = from
  return AFTER_TEXT.test(text)
}

/** Returns the list up to its last complete record, or null when it has none. */
function salvageJson(text: string): string | null {
  let depth = 0
  let isInside = false
  let end = 0
  for (let i = 0; i < text.length; i++) {
    const character = text[i]!
    if (character === '\\') i++
    else if (character === '"') isInside = !isInside
    else if (isInside) continue
    else if ('{['.includes(character)) depth++
    else if ('}]'.includes(character) && --depth === 1 && character === '}') end = i + 1
  }
  return end ? `${text.slice(0, end)}]` : null
}

/** Returns the records that have a name, with the name trimmed. A library can't use a record without one. */
export const namedRecords = (list: readonly unknown[]): (Record<string, unknown> & { name: string })[] =>
  (list as (Record<string, unknown> | null)[]).flatMap((record) => {
    const name = textIn(record?.name)
    return name ? { ...record, name } : []
  })

export const textIn = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

/** Returns `given` if it is exactly one of `values`. */
export const oneOf = (values: readonly string[], given: unknown): string | undefined =>
  values.find((value) => value === given)
