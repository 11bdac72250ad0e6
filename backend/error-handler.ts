/**
 * Turns an error thrown by a request handler into a response. Logs unexpected failures of the server. A thrown
 * `Refusal` is not logged, even with status 503, because it is deliberate.
 */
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
