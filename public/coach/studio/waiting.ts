/** Counts what waits for the studio owner's answer, for the studio's button in the navigation and its tab of packages. */
import { sb } from '../../backend.ts'
import { mapAnswer, reading } from '../../rows/reading.ts'
import { panel } from '../state.ts'
import { studio } from './studio.ts'

/** The numbers of trainees' requests for packages, and of coaches' requests to teach a class that hasn't begun. */
const waiting = reading(async (_of: typeof studio) =>
  mapAnswer(await sb.rpc('studio_waiting'), ([counts]) => counts!),
)

export const loadStudioWaiting = (): unknown => panel.isStudioOwner && waiting.load(studio)

export const waitingOrders = (): number => waiting.of(studio)?.orders ?? 0
export const waitingInStudio = (): number => waitingOrders() + (waiting.of(studio)?.teachers ?? 0)
