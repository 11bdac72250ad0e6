/** The answer for whatever was thrown while a request was answered. What is no fault of the asker is logged. */
import type { Backend } from './backend.ts'
import { refusalOf } from './data/refusal.ts'
import { logOf } from './log.ts'

export function failuresOf(backend: Backend): (error: unknown, request: Request) => Response {
  const log = logOf(backend)
  return (error, request) => {
    const refusal = refusalOf(error)
    if (refusal.status >= 500 && refusal !== error) log(request, error)
    return refusal.getResponse()
  }
}
