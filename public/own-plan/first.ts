/** Asks for the trainee's row before the rest of the page's code has loaded. */
import { sb } from '../backend.ts'
import { prefetch } from '../rows/early.ts'

export const ownRow = prefetch((email) => sb.from('clients').select().eq('email', email).maybeOne())
