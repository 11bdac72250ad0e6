/** Who is whose deputy, and the trainees whom seniors show. */
import { panel, team } from '../../state.ts'

/** Never fails: what can't be read leaves what was known, and at the start deputy mode off. */
export const loadDeputyState = (): Promise<unknown> => team.load(panel)

/** Trainees of others may be missing in his list. It is always in sight, and so completes itself when the line is back. */
export const exposedAreMissing = (): boolean => !!team.failure(panel)

export const deputiesOf = (email: string): readonly string[] =>
  team.of(panel)?.clientDeputyMap.get(email) ?? []

/** After a change was stored: they see him, and nobody else does. */
export const changeDeputiesOf = (email: string, deputies: readonly string[]): void =>
  team.change(panel, (known) => ({
    ...known,
    clientDeputyMap: new Map(known.clientDeputyMap).set(email, deputies),
  }))

/** What a senior's screens show of his deputies, once it is known: nobody takes a dead line for an empty team. */
export const teamView = (show: () => unknown): unknown => team.view(panel, 'הסגנים לא נטענו', show, 3)
