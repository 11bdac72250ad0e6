/**
 * The list in an AI's answer, from the first "[" to the last "]", whatever it says around it; nothing where
 * there is none. A list that is not valid JSON throws: an answer is never guessed at.
 */
export function readJsonList(answer: string): unknown[] | undefined {
  const start = answer.indexOf('[')
  const end = answer.lastIndexOf(']')
  return start >= 0 && end > start ? JSON.parse(answer.slice(start, end + 1)) : undefined
}
