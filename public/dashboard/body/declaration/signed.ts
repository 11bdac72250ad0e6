/** Tells whether the trainee has signed the health declaration. */
import { reading } from '../../../rows/reading.ts'
import { ownDeclaration } from '../../first.ts'
import { type App, app, asTrainee } from '../../state.ts'

export const declaration = reading((_: App) => asTrainee(ownDeclaration))

export const loadHealthDeclaration = (): Promise<unknown> => declaration.load(app)

/** If loading failed, the declaration counts as missing: signing twice does no harm, but training unsigned may. */
export const declarationIsMissing = (): boolean =>
  declaration.of(app)?.length === 0 || !!declaration.failure(app)
