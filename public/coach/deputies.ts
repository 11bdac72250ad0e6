/** The panel's data about deputies, and about the trainees whom senior coaches show them. */
import { panel, team } from './state.ts'

/** Loads or reloads the team. Never throws: after a failure, the panel keeps the data that it has. */
export const loadDeputyState = (): Promise<unknown> => team.load(panel)

/** Whether trainees shown by senior coaches failed to load. Asking reloads them once the connection is back. */
export const exposedAreMissing = (): boolean => !!team.failure(panel)

/** Returns the emails of the deputies who see the trainee. */
export const deputiesOf = (email: string): readonly string[] =>
  team.of(panel)?.clientDeputyMap.get(email) ?? []

/** Call after a change was stored, with all deputies who see the trainee now. */
export const changeDeputiesOf = (email: string, deputies: readonly string[]): void =>
  team.change(panel, (known) => ({
    ...known,
    clientDeputyMap: new Map(known.clientDeputyMap).set(email, deputies),
  }))

/** Renders a view of the coach's deputies once they have loaded. A failed request must not look like an empty team. */
export const teamView = (show: () => unknown): unknown => team.view(panel, 'הסגנים לא נטענו', show, 3)
