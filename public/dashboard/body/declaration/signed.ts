/** Did he sign his health declaration? */
import { reading } from '../../../rows/reading.ts'
import { ownDeclaration } from '../../first.ts'
import { type App, app, asHim } from '../../state.ts'

export const declaration = reading((_: App) => asHim(ownDeclaration))

export const checkHealthDecl = (): Promise<unknown> => declaration.load(app)

/** One that could not be looked up counts as missing: signing twice does no harm, training unsigned may. */
export const declarationIsMissing = (): boolean =>
  declaration.of(app)?.length === 0 || !!declaration.failure(app)
