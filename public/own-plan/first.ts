/** What the page waits for, asked before the rest of its code has come. */
import { sb } from '../backend.ts'
import { early } from '../rows/early.ts'

export const ownRow = early((email) => sb.from('clients').select().eq('email', email).maybeOne())
