/**
 * Calculates calories and macros for a goal. Sources: Mifflin-St Jeor for the resting metabolic rate; entries 02054,
 * 02052 and 02050 of the 2024 Compendium of Physical Activities for strength training; the horizontal term of the ACSM
 * equation for walking.
 */

export type Goal = 'cut' | 'recomp' | 'mass'
export type Sex = 'm' | 'f'
export type Intensity = 'light' | 'mod' | 'hard'
export type Walking = 'steps' | 'km'

export interface Body {
  goal: Goal
  sex: Sex
  /** Weight in kg, height in cm, age in years. */
  w: number
  h: number
  a: number
  /** Workouts a week, and minutes per workout. */
  n: number
  dur: number
  int: Intensity
  wmode: Walking
  /** Steps or kilometres a day, depending on `wmode`. Null when not given. */
  walk: number | null
}

const OF_BURN: Readonly<Record<Goal, number>> = { cut: 0.8, recomp: 0.95, mass: 1.12 }
const PROTEIN: Readonly<Record<Goal, number>> = { cut: 2.2, recomp: 2, mass: 2 }
const FAT: Readonly<Record<Sex, number>> = { m: 0.25, f: 0.3 }
const MET: Readonly<Record<Intensity, number>> = { light: 3.5, mod: 5, hard: 6 }
const LEAST: Readonly<Record<Sex, number>> = { m: 1500, f: 1200 }

/** Factor on the basal metabolic rate for an ordinary day without training. */
const ACTIVE = 1.2
const STEPS_PER_KM = 1300
/** Steps a day that `ACTIVE` already covers. Only steps beyond these add calories. */
const ORDINARY_STEPS = 3000
const WALKING = 0.5

const tens = (value: number): number => Math.round(value / 10) * 10

type Size = Pick<Body, 'sex' | 'w' | 'h' | 'a'>

const restingRate = ({ sex, w, h, a }: Size): number => 10 * w + 6.25 * h - 5 * a + (sex === 'm' ? 5 : -161)

/** Returns the calories burnt on an ordinary day without training. */
export const burntAtRest = (size: Size): number => restingRate(size) * ACTIVE

/** Whether less is eaten than burnt, so that the body loses fat. */
export const losesFat = (goal: Goal): boolean => OF_BURN[goal] < 1

export function calculate({ goal, sex, w, h, a, n, dur, int, wmode, walk }: Body) {
  const bmr = restingRate({ sex, w, h, a })
  const base = bmr * ACTIVE
  const extraKm =
    wmode === 'steps'
      ? Math.max(0, (walk || ORDINARY_STEPS) - ORDINARY_STEPS) / STEPS_PER_KM
      : Math.max(0, (walk ?? 0) - ORDINARY_STEPS / STEPS_PER_KM)
  const walked = extraKm * w * WALKING
  const trained = (dur / 60) * w * (MET[int] - 1)
  const [trainingDay, restDay] = [base + walked + trained, base + walked]
  const eaten = (burnt: number) => Math.max(LEAST[sex], tens(burnt * OF_BURN[goal]))
  const [kT, kR] = [eaten(trainingDay), eaten(restDay)]
  const p = Math.round(w * PROTEIN[goal])
  const f = Math.round(((n ? kT : kR) * FAT[sex]) / 9)
  const carbs = (calories: number) => Math.max(0, Math.round((calories - 4 * p - 9 * f) / 4))
  return {
    bmr: Math.round(bmr),
    base: Math.round(base),
    walk: Math.round(walked),
    train: Math.round(trained),
    tdT: Math.round(trainingDay),
    tdR: Math.round(restDay),
    kT,
    kR,
    p,
    f,
    cT: carbs(kT),
    cR: carbs(kR),
    wk: tens((n * kT + (7 - n) * kR) / 7),
  }
}
