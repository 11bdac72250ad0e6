/**
 * Collects the data for an AI answer to a trainee. A failed read fails the answer: it must not look like missing data.
 */
import type { Client, Tables } from '../../backend/client/client.ts'
import { fatLossRule } from '../../domain/fat-loss.ts'
import { israelToday } from '../../domain/israel-day.ts'
import {
  type DayKind,
  readDayTargets,
  stripNonMeals,
  type Values,
  valuesFrom,
} from '../../domain/nutrition/menu.ts'
import { avoidedRule } from '../../domain/nutrition/menu-avoided.ts'
import { targetsOfDay } from '../../domain/nutrition/targets.ts'
import { peakDayOn, peakTargets } from '../../domain/peak-week.ts'
import { asData } from '../../domain/prompt-data.ts'
import { injuryLines } from '../../domain/training/injuries.ts'
import { declaredBy } from '../jobs/declared.ts'
import { traineeName } from '../jobs/names.ts'
import { read } from '../jobs/read.ts'
import { conversationOf } from './conversation.ts'
import { exerciseLines, menuLines, planLines } from './documents.ts'
import { buildSystemPrompt } from './prompt.ts'

type Item = Pick<Tables['autopilot_queue']['row'], 'coach_email' | 'client_email' | 'message_text'>
type Trainee = Awaited<ReturnType<typeof readTrainee>>
type Eaten = Pick<
  Tables['food_logs']['row'],
  'food_name' | 'grams' | 'calories' | 'protein' | 'carbs' | 'fat'
>

const NEWEST = 8
const FOODS = 12
/** Nobody eats that many foods in a day. More rows would fill the server's memory. */
const MOST_EATEN = 200

/** Returns only the address of somebody who was removed: their question may still hide a cry for help. */
export async function readTrainee(sb: Client, email: string) {
  const row = await read(
    sb
      .from('clients')
      .select(
        'email,name,gender,goal,client_type,agreed_at,age,height,current_weight,injuries,target_calories,target_protein,target_carbs,target_fat',
      )
      .eq('email', email)
      .maybeOne(),
  )
  return row ?? ({ email } as NonNullable<typeof row>)
}

/** `readLibrary` reads the exercises once for all answers of one run. */
export async function requestFor(
  sb: Client,
  item: Item,
  person: Trainee,
  readLibrary: () => ReturnType<typeof readExercises>,
) {
  const { coach_email: coach, client_email: trainee } = item
  const question = item.message_text ?? ''
  const { ymd: today } = israelToday()
  const [coachRow, plan, menu, workout, lines, eaten, library, reference, peakWeek, declared] =
    await Promise.all([
      read(sb.from('coaches').select('name').eq('email', coach).maybeOne()),
      read(sb.from('training_plans').select('plan').eq('client_email', trainee).maybeOne()),
      read(
        sb.from('nutrition_plans').select('plan,day_targets,avoid').eq('client_email', trainee).maybeOne(),
      ),
      read(sb.from('workout_logs').select('id').eq('client_email', trainee).eq('log_date', today).limit(1)),
      read(
        sb
          .from('messages')
          .select('sender_email,content,file_url,file_name')
          .eq('coach_email', coach)
          .eq('client_email', trainee)
          .order('created_at', 'desc')
          .order('id', 'desc')
          .limit(NEWEST),
      ),
      read(
        sb
          .from('food_logs')
          .select('food_name,grams,calories,protein,carbs,fat')
          .eq('client_email', trainee)
          .eq('log_date', today)
          .order('id')
          .limit(MOST_EATEN),
      ),
      readLibrary(),
      isAboutFood(question) ? referenceFor(sb, question) : [],
      person.goal === 'peak_week'
        ? read(
            sb
              .from('peak_week_plans')
              .select('peak_week_start,stage_date,days')
              .eq('client_email', trainee)
              .maybeOne(),
          )
        : null,
      declaredBy(sb, person),
    ])
  const onCard = valuesFrom((value) => person[`target_${value}`] ?? 0)
  const meals = { plan: stripNonMeals(menu?.plan).plan, day_targets: readDayTargets(menu?.day_targets) }
  const targetsOn = (kind: DayKind) =>
    peakTargets(targetsOfDay(kind, onCard, meals), peakDayOn(today, peakWeek)?.day)
  const system = buildSystemPrompt({
    coach: coachRow,
    client_type: person.client_type,
    trainee: traineeName(person),
    gender: person.gender,
    goal: person.goal,
    injuries: injuryLines(person.injuries),
    health: [fatLossRule(person), avoidedRule(menu?.avoid ?? []), declared].filter(Boolean).join('\n\n'),
    plan: planLines(plan?.plan),
    menu: menuLines(menu?.plan),
    foodToday: foodTodayText(eaten, targetsOn('training'), workout.length ? null : targetsOn('rest')),
    exercises: exerciseLines(library, plan?.plan, question),
    reference,
  })
  return { system, messages: conversationOf(lines.reverse(), trainee, question) }
}

/** `resting`: the targets of a day without a workout, if there was none yet. */
function foodTodayText(rows: readonly Eaten[], training: Values, resting: Values | null): string {
  if (!rows.length) return 'לא דיווח אוכל היום עדיין.'
  const sum = (value: 'calories' | 'protein' | 'carbs' | 'fat') =>
    Math.round(rows.reduce((total, row) => total + (row[value] ?? 0), 0))
  const day = `סה״כ היום: ${sum('calories')} קק״ל · חלבון ${sum('protein')}ג׳ · פחמ׳ ${sum('carbs')}ג׳ · שומן ${sum('fat')}ג׳`
  const { calories, protein } = resting ?? training
  const other =
    resting && resting.calories !== training.calories ? ` (אם יתאמן היום: ${training.calories} קק״ל)` : ''
  const target = calories ? ` | יעד יומי: ${calories} קק״ל, חלבון ${protein || '?'}ג׳${other}` : ''
  const items = rows.map(
    ({ food_name, grams, calories }) =>
      `${food_name} (${Math.round(grams ?? 0)}ג׳/${Math.round(calories ?? 0)} קק״ל)`,
  )
  return `${day}${target}\n${asData(...items)}`
}

/** "כמה" and the word for an amount stand in the same line. */
const isAboutFood = (text: string): boolean =>
  /קלורי|מאקרו|חלבון|פחמימ|שומן|אכלתי|ארוח|תזונ|דיאט/.test(text) ||
  text.split('\n').some((line) => {
    const [, ...asked] = line.split('כמה') // one pattern for both would take seconds for a line of nothing but "כמה"
    return /קק|קלור|אוכל|לאכול|יש ב|גרם/.test(asked.join(' '))
  })

/** Returns foods that match the question. Optional: without them, the AI estimates by itself. */
async function referenceFor(sb: Client, question: string): Promise<string[]> {
  const { data } = await sb.rpc('search_food', { q: question, lim: FOODS })
  return (data ?? []).map(
    ({ name, kcal, protein, carbs, fat }) =>
      `${name} | ${kcal} קק״ל | חלבון ${protein} | פחמ׳ ${carbs} | שומן ${fat}`,
  )
}

export const readExercises = (sb: Client) =>
  read(sb.from('exercises').select('name,muscle_group,sub_muscle_group,video_url').order('id'))
