/** Adds the training plans: each trainee's programme and weights, and earlier plans. */
import type { ISql as Sql } from 'postgres'
import { type Day, type Exercise, newExercise } from '../domain/training/plan.ts'
import { repsSet, type SetRecord } from '../domain/training/sets.ts'
import { parseSetsToArray } from '../domain/training/sets-notation.ts'
import { calendarDay, hoursAgo } from './days.ts'
import { programmes, type Row, type Workout } from './programmes.ts'
import { addRows } from './rows.ts'
import { address, type Trainee } from './trainees.ts'

/** Each trainee's programme, their share of its weights, and the hours since the coach last changed the plan. */
const plans: Partial<Record<Trainee, [programme: keyof typeof programmes, share: number, changed: number]>> =
  {
    uri: ['threeDays', 1, 74],
    lior: ['threeDays', 0.75, 300],
    amir: ['threeDays', 0.9, 170],
    ido: ['threeDays', 1.3, 50],
    yuval: ['threeDays', 0.7, 900],
    dana: ['fullBody', 1, 28],
    shira: ['fullBody', 0.8, 95],
    adi: ['fullBody', 1.1, 240],
    rotem: ['fullBody', 0.9, 410],
    tal: ['fullBody', 1, 130],
    karin: ['fullBody', 0.7, 600],
    maya: ['fullBody', 1.2, 1100],
    noga: ['fullBody', 0.8, 45],
    noam: ['upperLower', 1, 60],
    guy: ['upperLower', 1.4, 190],
    hila: ['upperLower', 0.55, 20],
    tomer: ['upperLower', 0.8, 700],
    omer: ['upperLower', 0.9, 800],
    eitan: ['gentle', 2.5, 350],
    zehava: ['gentle', 1, 260],
    svetlana: ['gentle', 1.5, 500],
    ronit: ['fullBody', 0.9, 220],
    yosef: ['gentle', 2, 130],
    meital: ['fullBody', 1.05, 340],
    lihi: ['upperLower', 0.5, 150],
    moti: ['gentle', 1.5, 190],
    itamar: ['upperLower', 0.6, 360],
    michal: ['fullBody', 0.6, 25],
    yarden: ['fullBody', 0.8, 3],
  }

/** Replaced plans, oldest first: name, programme, share of the weights, and the day from today. */
const archives: Partial<
  Record<Trainee, [label: string, keyof typeof programmes, share: number, day: number][]>
> = {
  uri: [
    ['בלוק 1', 'upperLower', 0.7, -110],
    ['בלוק 2 — חיטוב', 'threeDays', 0.85, -48],
  ],
  dana: [['חזרה לאימונים', 'gentle', 1.2, -105]],
}

/** Exercises whose videos are gone, because the library no longer has them or they were stored elsewhere. */
const oldVideos: Partial<Record<Trainee, Record<string, Partial<Exercise>>>> = {
  lior: {
    'דדליפט רומני': { demo_ex_id: 9107 },
    'סקוואט עם מוט על הגב': {
      name: 'סקוואט חופשי עם מוט',
      video_url: 'https://films.example.test/back-squat.mp4',
    },
    'פייס פול בכבל': { demo_ex_id: 9212 },
  },
  tal: { 'היפ טראסט עם מוט': { demo_ex_id: 9031 } },
}

/**
 * Lays a trainee's video changes over the exercises with matching names, in new objects. Trainees
 * without an entry get the same content back. Only the active plan passes through here; archived
 * ones do not.
 */
const withOldVideos = (trainee: string, days: Day[]): Day[] => {
  const old = oldVideos[trainee as Trainee] ?? {}
  // The lookup uses the name from the programme, before the spread can replace it, as it does for
  // Lior's squat. Spreading undefined for other exercises adds nothing.
  return days.map((day) => ({
    ...day,
    exercises: day.exercises.map((exercise) => ({ ...exercise, ...old[exercise.name] })),
  }))
}

/**
 * Has to run before the workouts, which read these plans back from the table. They take the first
 * archived plan whose date is after the workout's day, so archives must stay oldest first: for
 * Uri, day -60 skips the plan replaced at -110 and finds the one replaced at -48.
 */
export async function training(sql: Sql) {
  await addRows(
    sql,
    'training_plans',
    Object.entries(plans).map(([trainee, [programme, share, changed]]) => ({
      client_email: address(trainee),
      plan: {
        active: withOldVideos(trainee, days(programmes[programme], share)),
        archive: (archives[trainee as Trainee] ?? []).map(([label, old, oldShare, day]) => ({
          label,
          days: days(programmes[old], oldShare),
          archived_at: `${calendarDay(day)}T09:30:00.000Z`,
        })),
      },
      updated_at: hoursAgo(changed),
    })),
  )
}

/**
 * Builds new exercises on each call, so trainees who share a programme can have different weights
 * and changes.
 */
const days = (workouts: Workout[], share: number): Day[] =>
  workouts.map(({ day, muscles, minutes, rows }) => ({
    day,
    muscles,
    est_min: minutes,
    exercises: rows.map((row) => exercise(row, share)),
  }))

function exercise([name, sets, kilos = [], special = {}]: Row, share: number): Exercise {
  const { rest = 90, technique, tip = '', next = false, last, seconds } = special
  // A set without its own weight takes the last one given, or 0 if there is none. The result is
  // rounded to steps of 2.5: with kilos [40, 45] and share 0.9, the third set gets 40.5, rounded
  // to 40.
  const weight = (index: number) => Math.round(((kilos[index] ?? kilos.at(-1) ?? 0) * share) / 2.5) * 2.5
  // When `seconds` is given, it sets the number of sets, the `sets` notation is ignored, and each
  // set has the first weight.
  const records: SetRecord[] = seconds
    ? seconds.map((work_seconds) => ({ ...repsSet(8, 12, 'timed'), work_seconds, recommended_kg: weight(0) }))
    : parseSetsToArray(sets).map((set, index) => ({ ...set, recommended_kg: weight(index) }))
  // The same object as in `records`, not a copy, so marking it below changes the list. At least
  // one set is required.
  const final = records.at(-1)!
  if (last === 'failure') final.set_type = 'failure'
  // A drop adds a set after the planned ones and leaves the last of them as it was. It takes 70%
  // of the weight already rounded: 40 gives 28, rounded to 27.5.
  if (last === 'drop')
    records.push({
      ...final,
      set_type: 'drop',
      recommended_kg: Math.round((final.recommended_kg! * 0.7) / 2.5) * 2.5,
    })
  // The defaults come first so that the values below replace them, including `technique` when it
  // is undefined.
  return {
    ...newExercise(),
    name,
    sets: records,
    rest_time: rest,
    technique,
    linked_next: next,
    description: tip,
  }
}
