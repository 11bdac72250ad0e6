/** Tells whether the trainee has signed the health declaration. */
import { reading } from '../../../rows/reading.ts'
import { ownDeclaration } from '../../first.ts'
import { type App, app, asTrainee } from '../../state.ts'

export const declaration = reading((_: App) => asTrainee(ownDeclaration))

export const loadHealthDeclaration = (): Promise<unknown> => declaration.load(app)

/** Returns whether nothing was signed for the present coach. One from before (`agreed_at`) isn't shown to them. */
export const isUnsigned = (): boolean => {
  const since = Date.parse(app.clientData?.agreed_at ?? '')
  return declaration.of(app)?.every(({ signed_at }) => Date.parse(signed_at) < since) ?? false
}

/** If loading failed, the declaration counts as missing: signing twice does no harm, but training unsigned may. */
export const declarationIsMissing = (): boolean => isUnsigned() || !!declaration.failure(app)
