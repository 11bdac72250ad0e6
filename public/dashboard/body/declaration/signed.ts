/** Did he sign his health declaration? */
import { sb } from '../../../backend.ts'
import { whenLineIsBack } from '../../../device/line.ts'
import { changed } from '../../../ui/draw.ts'
import { app } from '../../state.ts'

export const DOC_TYPE = 'health_declaration'

export const declaration = { isMissing: false }

/** One that could not be looked up counts as missing: signing twice does no harm, training unsigned may. */
export async function checkHealthDecl(): Promise<void> {
  const own = sb.from('signed_documents').select('id').eq('client_email', app.currentEmail)
  const { data, error } = await own.eq('doc_type', DOC_TYPE).limit(1)
  declaration.isMissing = !data?.length
  changed()
  if (error) whenLineIsBack(checkHealthDecl)
}
