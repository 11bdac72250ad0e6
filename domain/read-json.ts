/** What precedes an answer that is one record, or a list whose first record holds all others. */
const BEFORE_RECORD = /^[^[{]*(?:\[\s*(?=\{\s*"understood"))?(?=\{)/
/** The beginning of a record's list of records. Lists with the excluded names are parts of a meal or a day. */
const INNER_LIST = /,?\s*"(?!items|exercises|sets|variants|alternatives)\w+"\s*:\s*\[\s*(?=\{)/

/**
 * Returns the answer with its records in one list, also if its end is missing. Instead of `[{"understood": …}, {…}]`, AI
 * models often write `{"understood": …, "meals": [{…}]}`, or the first record apart from the list.
 */
export function asOneList(answer: string): string {
  const before = BEFORE_RECORD.exec(answer)?.[0]
  if (before === undefined) return answer
  const text = answer.slice(before.length)
  const end = endOfRecord(text)
  const list = INNER_LIST.exec(text)
  if (list && list.index < end) {
    const head = text.slice(0, list.index)
    const understood = /^\{\s*"understood"\s*:\s*(\{.*\})\s*$/s.exec(head)?.[1]
    const first = head.trim() === '{' ? '' : `${understood ?? `${head}}`}, `
    const records = `[${text.slice(list.index + list[0].length)}`
    const whole = salvageJson(records)
    return `[${first}${(whole?.isWhole ? whole.text : records).slice(1)}`
  }
  if (before.includes('[') || !/^\{\s*"understood"/.test(text)) return answer
  const [first, rest] = [text.slice(0, end), text.slice(end)]
  const next = /^[\s,]*\[/.exec(rest)?.[0]
  if (next) return `[${first}, ${rest.slice(next.length)}`
  return rest.includes('{') ? answer : `[${first}]`
}

/** Returns the position after the record that a text begins with. Infinity if it is still open at the text's end. */
function endOfRecord(text: string): number {
  let depth = 0
  for (let i = 0; i < text.length; i++) {
    if (text[i] === '{') depth++
    else if (text[i] === '}' && !--depth) return i + 1
  }
  return Number.POSITIVE_INFINITY
}

/**
 * Parses the JSON list in an AI's answer, from the first "[" to the last "]", and ignores the text around it. Returns
 * undefined when there is no list. Throws on invalid JSON and doesn't try to repair it.
 */
export function readJsonList(answer: string): unknown[] | undefined {
  const text = asOneList(answer)
  const start = text.indexOf('[')
  const end = text.lastIndexOf(']')
  return start >= 0 && end > start ? JSON.parse(text.slice(start, end + 1)) : undefined
}

/** The text of an AI's answer. `isCut`: it reached the allowed length, so its end is missing. */
export interface AiText {
  text: string
  isCut: boolean
}

/**
 * Parses the JSON list in an AI's answer that the coach has paid for. Repairs unescaped quotes, and keeps the complete
 * records of an answer that was cut off. `isCut`: records may be missing. Throws when the list is missing or empty.
 * `label` names the requested thing in the error message. The error's `cause` says what is wrong, for the AI.
 */
export function parseAiJson(answer: AiText, label: string): { list: unknown[]; isCut: boolean } {
  const { isCut } = answer
  const text = asOneList(answer.text)
  const start = text.indexOf('[')
  if (start < 0) throw new Error(`ה-AI לא החזיר ${label} בפורמט צפוי`, { cause: 'אין בה מערך JSON' })
  const body = text.slice(start)
  const repaired = repairJson(body)
  const salvaged = salvageJson(body)
  const whole = salvageJson(repaired)
  for (const reading of [body, repaired, salvaged?.text, whole?.isWhole && whole.text]) {
    const list = parsed(reading)
    if (Array.isArray(list) && list.length)
      return { list, isCut: isCut || (reading === salvaged?.text && !salvaged?.isWhole) }
  }
  throw new Error('התשובה מה-AI לא תקינה', { cause: faultIn(repaired) })
}

function faultIn(text: string): string {
  try {
    return JSON.parse(text).length ? '' : 'המערך ריק'
  } catch (error) {
    return (error as Error).message
  }
}

function parsed(text: string | false | undefined): unknown {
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

/**
 * Returns the list up to its last complete record, or null when it has none. `isWhole`: the list ends there, and only
 * other text follows.
 */
function salvageJson(text: string): { text: string; isWhole: boolean } | null {
  let depth = 0
  let isInside = false
  let end = 0
  let isWhole = false
  for (let i = 0; i < text.length && !isWhole; i++) {
    const character = text[i]!
    if (character === '\\') i++
    else if (character === '"') isInside = !isInside
    else if (isInside) continue
    else if ('{['.includes(character)) depth++
    else if ('}]'.includes(character)) {
      depth--
      if (depth === 1 && character === '}') end = i + 1
      isWhole = depth === 0
    }
  }
  return end ? { text: `${text.slice(0, end)}]`, isWhole } : null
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
