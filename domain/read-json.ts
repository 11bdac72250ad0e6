/**
 * The list in an AI's answer, from the first "[" to the last "]", whatever it says around it; nothing where
 * there is none. A list that is not valid JSON throws: an answer is never guessed at.
 */
export function readJsonList(answer: string): unknown[] | undefined {
  const start = answer.indexOf('[')
  const end = answer.lastIndexOf(']')
  return start >= 0 && end > start ? JSON.parse(answer.slice(start, end + 1)) : undefined
}

/**
 * The list in an answer that a coach has paid for, also where a text in it holds a bare quote, or where it was
 * cut off. An empty list counts as none. `label` names what was asked for.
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

/** A quote ends its text only before what may follow one: `"פיתה 15 ס"מ"`. Commas before a bracket go. */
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

/** The list up to its last whole record; null where there is none. */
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

/** The records of such a list that have a name, trimmed: without one they are of no use in a library. */
export const namedRecords = (list: readonly unknown[]): (Record<string, unknown> & { name: string })[] =>
  (list as (Record<string, unknown> | null)[]).flatMap((record) => {
    const name = textIn(record?.name)
    return name ? { ...record, name } : []
  })

export const textIn = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

/** What was given, if it is exactly one of these. */
export const oneOf = (values: readonly string[], given: unknown): string | undefined =>
  values.find((value) => value === given)
