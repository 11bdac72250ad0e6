/** Did he sign his health declaration? */
import { sb } from '../../../backend.ts'
import { reading } from '../../../session/reading.ts'
import { type App, app, asHim } from '../../state.ts'

export const DOC_TYPE = 'health_declaration'

export const declaration = reading((_: App) =>
  asHim((email) => {
    const own = sb.from('signed_documents').select('id').eq('client_email', email)
    return own.eq('doc_type', DOC_TYPE).limit(1)
  }),
)

export const checkHealthDecl = (): Promise<unknown> => declaration.load(app)

/** One that could not be looked up counts as missing: signing twice does no harm, training unsigned may. */
export const declarationIsMissing = (): boolean =>
  declaration.of(app)?.length === 0 || !!declaration.failure(app)
