/** All exercises that are drawn, by the id of their record in `public/data/strength_exercises.json`. */
import type { Exercise } from '../figure/pose.ts'
import { arms } from './arms.ts'
import { back } from './back.ts'
import { calves } from './calves.ts'
import { chest } from './chest.ts'
import { core } from './core.ts'
import { glutes } from './glutes.ts'
import { hamstrings } from './hamstrings.ts'
import { hips } from './hips.ts'
import { legMachines } from './leg-machines.ts'
import { legs } from './legs.ts'
import { lunges } from './lunges.ts'
import { neck } from './neck.ts'
import { shoulders } from './shoulders.ts'
import { squats } from './squats.ts'
import { wholeBody } from './whole-body.ts'

/**
 * The groups are merged by id. If two groups used the same id, the later spread would silently
 * replace the earlier one, so an id belongs in one group. The order of the spreads matters for
 * nothing else, as JavaScript lists whole-number keys in ascending order.
 */
export const exercises: Readonly<Record<number, Exercise>> = {
  ...squats,
  ...lunges,
  ...legMachines,
  ...legs,
  ...hamstrings,
  ...glutes,
  ...hips,
  ...calves,
  ...chest,
  ...back,
  ...shoulders,
  ...arms,
  ...core,
  ...neck,
  ...wholeBody,
}
