/** Tells whether the trainee has signed the health declaration. */
import { declarationSince } from '../../../../domain/health-declaration.ts'
import { reading } from '../../../rows/reading.ts'
import { ownDeclaration } from '../../first.ts'
import { type App, app, asTrainee } from '../../state.ts'

/** The newest signed declaration, if there is one. */
export const declaration = reading((_: App) => asTrainee(ownDeclaration))

export const loadHealthDeclaration = (): Promise<unknown> => declaration.load(app)

/** Returns whether a signature is missing. One from before the trainee was added again, or frozen, no longer counts. */
export const isUnsigned = (): boolean => {
  const { clientData } = app
  if (!clientData) return false
  const since = declarationSince(clientData)
  return declaration.of(app)?.every(({ signed_at }) => new Date(signed_at) < since) ?? false
}

/** If loading failed, the declaration counts as missing: signing twice does no harm, but training unsigned may. */
export const declarationIsMissing = (): boolean => isUnsigned() || !!declaration.failure(app)
