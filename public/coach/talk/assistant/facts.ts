/** Figures for the assistant's answers, over all trainees on the panel's list. */
import { accounts, largestFirst, type Sum } from '../../accounts.ts'
import { healthOf } from '../../list/trainees/health.ts'
import { panel, type Trainee } from '../../state.ts'

const byTrainee = (sums?: ReadonlyMap<string, number>): Sum<Trainee>[] =>
  largestFirst(panel.clients.map((trainee) => [trainee, sums?.get(trainee.email) ?? 0]))

export const debtors = (): Sum<Trainee>[] => byTrainee(accounts.of(panel)?.clientDebtMap)
export const withOpenMonths = (): Sum<Trainee>[] => byTrainee(accounts.of(panel)?.openMonthsMap)

/** Trainees with a lower health score are at risk of leaving. */
const RISKY = 45

export const atRisk = () =>
  panel.clients
    .flatMap((trainee) => {
      const health = healthOf(trainee)
      return health && health.score !== null && health.score < RISKY
        ? [{ ...health, trainee, score: health.score }]
        : []
    })
    .sort((one, other) => one.score - other.score)

const DAY = 86_400_000

/** Returns the days since the trainee last opened the app, or null if they never have. */
export const daysAway = ({ last_seen }: Trainee): number | null =>
  last_seen ? Math.floor((Date.now() - Date.parse(last_seen)) / DAY) : null
