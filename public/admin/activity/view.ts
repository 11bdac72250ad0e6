/** Shows what coaches did with their trainees' data in the last seven days, flagged events first. */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { Tables } from '../../../backend/client/client.ts'
import { numberOf, recordIn, textOf } from '../../../domain/json.ts'
import { counted, number } from '../../../domain/numbers.ts'
import { sb } from '../../backend.ts'
import { mapAnswer, reading, together } from '../../rows/reading.ts'
import { dayMonth, time } from '../../ui/dates.ts'
import { firstFew } from '../../ui/first-few.ts'
import { listRow } from '../../ui/list-row.ts'
import { roleName } from '../coaches/roles.ts'
import { reloadButton } from '../reload-button.ts'
import './activity.css'

type Event = Tables['coach_activity']['row']

/**
 * Labels for known events. `eventRow` shows an event missing here under its raw name.
 */
const EVENTS: Readonly<Record<string, string>> = {
  tracker_start: 'התחברות לפאנל',
  heartbeat: 'פעיל',
  view_client: 'צפייה בלקוח',
  open_plan: 'פתיחת תוכנית',
  copy: 'העתקת טקסט',
  print: 'הדפסה / שמירת PDF',
  context_menu: 'קליק ימני',
  devtools: 'פתיחת DevTools',
  rapid_access: 'גישה מהירה להרבה לקוחות (חשד לגרידה)',
  export: 'ייצוא מידע',
}
/**
 * Severities not listed here get no colour.
 */
const TONES: Readonly<Record<string, string>> = { alert: 'bad', warn: 'warn' }

const WEEK = 7 * 86_400_000
/**
 * Passed to the database as the limit for the warnings and for the full log, which are separate
 * requests.
 */
const MOST_ROWS = 400
/** Flagged events shown before "עוד". Warnings are shown only if there is no alarm. */
const [MOST_ALARMS, FEW_WARNINGS] = [30, 5]

/** Only the lists are limited, to some events of each coach. The counts cover the whole week. */
const activity = reading(async (_opening: object) => {
  // Computed once per load and shared by all four requests, so that the lists and the counts start
  // at the same moment.
  const p_since = new Date(Date.now() - WEEK).toISOString()
  const latest = (p_severity: string, p_most: number) =>
    sb.rpc('latest_activity', { p_since, p_severity, p_most })
  const answer = await together({
    alarms: latest('alert', MOST_ALARMS),
    warnings: latest('other', MOST_ROWS),
    coaches: sb.rpc('activity_by_coach', { p_since }),
    feed: latest('all', MOST_ROWS),
  })
  // Replaces the list of alarms with its length and puts the alarms at the front of `flagged`. The
  // view relies on that order: with 3 alarms and 40 warnings it first shows 3 of 43 events, which
  // are exactly the alarms.
  return mapAnswer(answer, ({ alarms, warnings, ...rest }) => ({
    ...rest,
    alarms: alarms.length,
    flagged: [...alarms, ...warnings],
  }))
})
/**
 * Starts the reading for this opening and draws whatever state it is in; the reload button loads
 * it again for the same opening. `alarms || FEW_WARNINGS` turns a count of 0 into 5, so warnings
 * appear at once only when there are no alarms, and otherwise wait behind the button for more. The
 * summary per coach is drawn twice from the same rows, as a list for phones and as a table for
 * desks, so a change to one usually belongs in the other too. The log's heading counts the loaded
 * rows, not all events of the week.
 */
export function activityView(opening: object): TemplateResult {
  activity.begin(opening)
  return html`
    <section class="card stack" id="activity">
      <header class="head"><h2>🛡️ הגנת מידע — פעילות מאמנים</h2>${reloadButton(() => activity.load(opening))}</header>
      <p class="quiet">מעקב על פעולות מאמנים לזיהוי העתקה/גניבת מידע. אירועים חמורים גם שולחים לך התראה.</p>
      ${activity.view(opening, 'הפעילות לא נטענה', ({ alarms, flagged, coaches, feed }) => {
        const { shown, more } = firstFew(feed, feed, 20)
        const first = firstFew(flagged, flagged, alarms || FEW_WARNINGS)
        return html`
          ${
            flagged.length
              ? html`<h3>🚩 אירועים מסומנים (7 ימים)</h3><ul class="list">${first.shown.map(eventRow)}</ul>${first.more}`
              : html`<p>✓ אין אירועים חשודים ב-7 הימים האחרונים</p>`
          }
          ${
            coaches.length
              ? html`
                <h3>סיכום פר-מאמן (7 ימים)</h3>
                <ul class="list only-phone">${coaches.map(
                  ({ coach_email, coach_role, views, warns, alerts, last }) =>
                    listRow({
                      title: html`<bdi dir="ltr">${coach_email}</bdi>`,
                      note: html`${roleName(coach_role)} · ${counted(views ?? 0, 'צפייה אחת', 'צפיות')} · ${counted(warns ?? 0, 'אזהרה אחת', 'אזהרות')}${last ? html`<br>פעיל אחרון ${momentText(last)}` : nothing}`,
                      value: alerts ?? 0,
                      left: 'חמורים',
                      tone: alerts ? 'bad' : undefined,
                    }),
                )}</ul>
                <div class="table only-desk"><table>
                  <thead><tr><th>מאמן</th><th>תפקיד</th><th>צפיות</th><th>אזהרות</th><th>חמורים</th><th>פעיל אחרון</th></tr></thead>
                  <tbody>${coaches.map(
                    ({ coach_email, coach_role, views, warns, alerts, last }) => html`
                    <tr>
                      <td><bdi dir="ltr">${coach_email}</bdi></td><td>${roleName(coach_role)}</td><td class="num">${number(views ?? 0)}</td>
                      <td class=${`num ${warns ? 'tone warn' : ''}`}>${warns}</td>
                      <td class=${`num ${alerts ? 'tone bad' : ''}`}>${alerts ? html`<b>${alerts}</b>` : 0}</td>
                      <td>${last ? momentText(last) : '—'}</td>
                    </tr>`,
                  )}</tbody>
                </table></div>`
              : nothing
          }
          <h3>יומן מלא (${feed.length})</h3>
          ${feed.length ? html`<ul class="list">${shown.map(eventRow)}</ul>${more}` : html`<p class="quiet">אין פעילות</p>`}`
      })}
    </section>`
}

/**
 * Gives the day and month followed by the time, for both the summary and the event rows.
 */
const momentText = (moment: string): string => `${dayMonth(moment)} ${time(moment)}`

/**
 * Draws one event for both the flagged list and the full log. `Object.hasOwn` keeps an event named
 * like a built-in property, such as 'constructor', from finding something other than a label. A
 * missing severity becomes an empty key, which has no tone.
 */
function eventRow({ event, severity, coach_email, meta, created_at }: Event): TemplateResult {
  // `meta` is free-form JSON, so each field is read through a helper that checks its type before
  // it is shown.
  const { client, count, chars } = recordIn(meta)
  // Missing, empty and zero values are falsy and get filtered out, so an event shows only the
  // details it has. One with a client and a count of 12 gets two parts joined by a dot, and one
  // with none gets no separator either.
  const details = [
    textOf(client) && `לקוח: ${textOf(client)}`,
    numberOf(count) && `${numberOf(count)} פתיחות/דקה`,
    numberOf(chars) && `${numberOf(chars)} תווים`,
  ].filter(Boolean)
  return html`
    <li class="item">
      <span class="text">
        <b class=${`tone ${TONES[severity ?? ''] ?? ''}`}>${Object.hasOwn(EVENTS, event) ? EVENTS[event] : event}</b>
        <small><bdi dir="ltr">${coach_email}</bdi>${details.length ? html` · <bdi>${details.join(' · ')}</bdi>` : nothing}</small>
      </span>
      <small class="quiet">${momentText(created_at)}</small>
    </li>`
}
