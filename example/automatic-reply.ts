/** Switches on the autopilot: while the senior coach is away until the evening, the AI answers some trainees. */
import type { ISql as Sql } from 'postgres'
import { alarmIn } from '../domain/alarm.ts'
import { EMERGENCY_NUMBERS, escalationReply } from '../functions/autopilot/escalation.ts'
import { roni } from './coaches.ts'
import { hoursAgo } from './days.ts'
import { addRows, signIn } from './rows.ts'
import { address, nameOf, type Trainee } from './trainees.ts'

/** How many hours of automatic replies the coach bought. */
const HOURS = 24
/** How many hours ago that was. */
const BOUGHT = 13

/** A question without an answer was left to the coach. */
const asked: [hoursAgo: number, trainee: Trainee, question: string, answer?: string][] = [
  [
    11.6,
    'lior',
    'נגמר לי האורז. מה אפשר במקום, בלי ללכת לסופר?',
    'בטטה, 180 גרם אפויה. יוצא כמעט אותו דבר, ואתה גם אוהב אותה יותר 😄',
  ],
  [9.2, 'guy', '150 גרם עוף בתפריט זה לפני הבישול או אחרי?', 'אחרי. לפני הבישול זה בערך 200 גרם.'],
  [7.5, 'amir', 'כואב מאוד בברך שמאל אחרי הסקוואט. להמשיך מחר כרגיל?'],
  [5.1, 'hila', 'כמה לנוח בין הסטים של ההיפ טראסט?', '90 שניות. אם החזרות נופלות בסט האחרון, קחי 2 דקות.'],
  [3.3, 'noam', 'רגע, זה רוני או בוט? 😅'],
]

export async function automaticReply(sql: Sql) {
  const replies = asked.map(([hours, trainee, question, answer]) => {
    const isUrgent = !!alarmIn(question)
    const [input, output] = answer ? [3100 + question.length, answer.length] : [5, 5]
    return {
      ...{ hours, trainee, question, input, output },
      email: address(trainee),
      answer: answer ?? [escalationReply('למאמן'), ...(isUrgent ? [EMERGENCY_NUMBERS] : [])].join('\n'),
      escalated: isUrgent,
      billed: Math.ceil(((input + output) * 115) / 100),
      at: hoursAgo(hours - 0.05),
    }
  })
  const inThread = { coach_email: roni, is_automatic: false, is_ai_reply: false, tokens_used: null }
  await addRows(
    sql,
    'messages',
    replies.flatMap(({ email, question, answer, hours, billed, at }) => [
      {
        ...inThread,
        client_email: email,
        sender_email: email,
        content: question,
        created_at: hoursAgo(hours),
      },
      {
        ...inThread,
        client_email: email,
        sender_email: roni,
        content: answer,
        created_at: at,
        is_automatic: true,
        is_ai_reply: true,
        tokens_used: billed,
      },
    ]),
  )
  await addRows(
    sql,
    'autopilot_logs',
    replies.map(({ email, question, answer, input, output, billed, escalated, at }) => ({
      coach_email: roni,
      client_email: email,
      client_message: question,
      ai_response: answer,
      model: 'claude-haiku-4-5-20251001',
      input_tokens: input,
      output_tokens: output,
      total_tokens: input + output,
      tokens_billed: billed,
      escalated,
      whatsapp_sent: true,
      created_at: at,
    })),
  )

  await sql`
    insert into coach_notifications (coach_email, client_email, client_name, created_at, is_open, data)
    select log.coach_email, email, name, log.created_at, nullif(escalated, false),
           jsonb_build_object('kind', case when escalated then 'urgent_question' else 'question' end, 'text', client_message)
    from autopilot_logs log join clients on email = client_email where starts_with(ai_response, ${escalationReply('למאמן')})`

  // Buy the hours only now, so that the messages above don't enter the queue for the AI.
  await signIn(sql, roni)
  await sql`select buy_autopilot_hours(${HOURS})`
  await signIn(sql, '')
  await sql`update coaches set autopilot_until = autopilot_until - make_interval(hours => ${BOUGHT}) where email = ${roni}`
  await sql`update token_usage set created_at = ${hoursAgo(BOUGHT)} where coach_email = ${roni} and kind = 'subscription'`
  const [wallet] = await sql<
    { balance: number }[]
  >`select balance from coach_tokens where coach_email = ${roni}`
  await addRows(
    sql,
    'token_usage',
    replies.map(({ trainee, billed, at }) => ({
      coach_email: roni,
      amount: 0,
      kind: 'autopilot',
      label: `תשובה ל-${nameOf(trainee)} (${billed} טוקני AI · כלול במנוי)`,
      balance_after: wallet!.balance,
      created_at: at,
    })),
  )
}
