/** Scores how likely a trainee is to leave, from 0 to 100, by the days since they were last heard from. */

/** Trainees who joined or came back from a freeze more recently are never flagged. */
const MIN_TENURE_DAYS = 7
export const ALERT_THRESHOLD = 60
const UNSEEN_4_DAYS = 30
const UNSEEN_7_DAYS = 50
const NO_WORKOUT_5_DAYS = 25
const NO_WORKOUT_10_DAYS = 40
const NO_TRACKING_7_DAYS = 15
const NO_ANSWER_3_DAYS = 15

/** Days since something that never happened. */
export const NEVER = 9999

interface Silence {
  /** Days since the trainee was added or came back from a freeze. */
  tenure: number
  /** Days since the trainee opened the app, logged a workout, and logged food or weight. */
  seen: number
  workout: number
  tracking: number
  /** Days since the coach's last message, if the trainee has not answered it. */
  unanswered: number
}

export function scoreClient(silence: Silence): { score: number; reasons: string[] } {
  const { tenure } = silence
  if (tenure < MIN_TENURE_DAYS) return { score: 0, reasons: [] }
  // Nobody can be silent for longer than they have been here.
  const [seen, workout, tracking] = [silence.seen, silence.workout, silence.tracking].map((days) =>
    Math.min(days, tenure),
  ) as [number, number, number]
  const unanswered = silence.unanswered === NEVER ? 0 : Math.min(silence.unanswered, tenure)
  const since = (days: number) => (days >= 9000 ? 'מעולם' : `${days} ימים`)
  const signs: [points: number, reason: string][] = [
    [seen >= 7 ? UNSEEN_7_DAYS : seen >= 4 ? UNSEEN_4_DAYS : 0, `לא נכנס לאפליקציה ${since(seen)}`],
    [
      workout >= 10 ? NO_WORKOUT_10_DAYS : workout >= 5 ? NO_WORKOUT_5_DAYS : 0,
      `לא רשם אימון ${since(workout)}`,
    ],
    [tracking >= 7 ? NO_TRACKING_7_DAYS : 0, `לא עדכן משקל/אוכל ${since(tracking)}`],
    [unanswered >= 3 ? NO_ANSWER_3_DAYS : 0, `לא ענה להודעת המאמן ${unanswered} ימים`],
  ]
  const found = signs.filter(([points]) => points)
  return {
    score: Math.min(
      100,
      found.reduce((sum, [points]) => sum + points, 0),
    ),
    reasons: found.map(([, reason]) => reason),
  }
}
