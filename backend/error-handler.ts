/** Turns an error thrown by a request handler into a response. Logs it if the server, not the caller, is at fault. */
import type { Backend } from './backend.ts'
import { logOf } from './log.ts'
import { refusalOf } from './refusal.ts'

export function errorHandler(backend: Backend): (error: unknown, request: Request) => Response {
  const log = logOf(backend)
  return (error, request) => {
    const refusal = refusalOf(error)
    if (refusal.status >= 500 && refusal !== error) log(request, error)
    return refusal.getResponse()
  }
}
