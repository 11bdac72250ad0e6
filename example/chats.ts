/**
 * Adds the chats. Each file in `chats/` holds one trainee's chat and has their name; `group.txt` is the group chat. A
 * line `-12` starts a day, counted from today. `-0:45` before a name means 45 minutes ago. `{12}` stands for the date
 * in 12 days.
 */
import { readdirSync, readFileSync } from 'node:fs'
import type { ISql as Sql } from 'postgres'
import { galit, roni, yael } from './coaches.ts'
import { at, calendarDay, hoursAgo } from './days.ts'
import { addRows } from './rows.ts'
import { address, nameOf, periods } from './trainees.ts'

const folder = new URL('chats/', import.meta.url)
const coachesByName: Record<string, string> = { רוני: roni, יעל: yael, גלית: galit }

interface Line {
  who: string
  content: string
  created_at: string
}

export async function chats(sql: Sql) {
  const threads = readdirSync(folder).filter((file) => file !== 'group.txt')
  const messages = threads.flatMap((file) => {
    const trainee = address(file.replace('.txt', ''))
    const { coach } = periods.find(({ email }) => email === trainee)!
    return linesOf(file).map(({ who, ...line }) => ({
      coach_email: coach,
      client_email: trainee,
      sender_email: coachesByName[who] ?? trainee,
      ...line,
    }))
  })
  await addRows(sql, 'messages', messages)
  await seeAnswered(sql)
  // The deputies were shown their trainees before these messages were added, so nothing has marked the old ones as seen.
  await sql`
    insert into seen_chats (reader_email, client_email, seen_at)
    select deputy_email, client_email, seen_at from client_deputies join seen_chats using (client_email)
    where reader_email = senior_email
    on conflict (client_email, reader_email) do nothing`

  const everybody = periods.map(({ trainee, email }) => ({ name: nameOf(trainee), email }))
  const group = linesOf('group.txt').map(({ who, ...line }) => {
    const member = everybody.find(({ name }) => name.startsWith(`${who} `))
    return {
      coach_email: roni,
      sender_email: member?.email ?? roni,
      sender_name: line.content.startsWith('🏆 @') ? 'טבלת השיאים' : (member?.name ?? 'רוני לביא'),
      ...line,
    }
  })
  await addRows(sql, 'group_messages', group)
}

/** Marks what the coaches have answered as seen. */
export const seeAnswered = (sql: Sql) => sql`
  insert into seen_chats (reader_email, client_email, seen_at)
  select sender_email, client_email, max(created_at) from messages where sender_email <> client_email group by 1, 2
  on conflict (client_email, reader_email) do update set seen_at = excluded.seen_at`

function linesOf(file: string): Line[] {
  const lines: Line[] = []
  let day = 0
  for (const text of readFileSync(new URL(file, folder), 'utf8').trim().split('\n')) {
    const written = text.match(/^(-?)(\d+):(\d\d) (.+?): (.*)$/)
    if (written) {
      const [, before, hours, minutes, who, content] = written
      const created_at = before
        ? hoursAgo(Number(hours) + Number(minutes) / 60)
        : at(day, `${hours}:${minutes}`)
      lines.push({ who: who!, content: content!.replace(/\{(\d+)\}/g, dateIn), created_at })
    } else if (/^-\d+$/.test(text)) {
      day = Number(text)
    } else if (text) {
      lines.at(-1)!.content += `\n${text}`
    }
  }
  return lines
}

const dateIn = (_: string, days: string) =>
  calendarDay(Number(days)).split('-').map(Number).reverse().join('.')
