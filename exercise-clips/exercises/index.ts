/** All exercises that are drawn, by the id of their record in `public/data/strength_exercises.json`. */
import type { Exercise } from '../figure/pose.ts'
import { arms } from './arms.ts'
import { back } from './back.ts'
import { chest } from './chest.ts'
import { core } from './core.ts'
import { glutes } from './glutes.ts'
import { legs } from './legs.ts'
import { shoulders } from './shoulders.ts'
import { wholeBody } from './whole-body.ts'

export const exercises: Readonly<Record<number, Exercise>> = {
  ...legs,
  ...glutes,
  ...chest,
  ...back,
  ...shoulders,
  ...arms,
  ...core,
  ...wholeBody,
}
