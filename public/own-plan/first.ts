/** Asks for the trainee's row before the rest of the page's code has loaded. */
import { sb } from '../backend.ts'
import { early } from '../rows/early.ts'

export const ownRow = early((email) => sb.from('clients').select().eq('email', email).maybeOne())
