/** What needs the coach's attention: new trainees, trainees who may leave or are in pain, and new questionnaires. */
import type { Page } from '@playwright/test'
import { expect, hang, loseAnswer, newestLink, notice, secondTab, test, trainee } from './road.ts'

/** The example has an open alarm, which stays on the bell. */
test.beforeEach(({ sql }) => sql`update coach_notifications set is_open = false where is_open`)

// One form stays open through two refusals and a lost answer. Each failed press has to keep what
// was typed, because the name is filled in once and only the field at fault is filled in again.
test('a new trainee appears in the list at once, their friend’s referral is recorded, and they can sign in', async ({
  panel,
  browser,
  town,
}) => {
  await panel.getByRole('button', { name: '+ הוסף' }).click()
  const form = panel.getByRole('dialog')
  await form.getByLabel('שם מלא').fill('אלה נבון')
  await form.getByLabel('קוד חבר שהזמין').fill('uri4k7p')

  // Belongs to a trainee of another coach, whom this coach can't see.
  await form.getByLabel('אימייל').fill('dor@example.test')
  await form.getByRole('button', { name: 'הוסף מתאמן' }).click()
  await expect(form).toContainText('המייל הזה כבר רשום במערכת')

  // Typed with capitals, while the sign-in and the mailbox below use small letters. The account
  // must be found whichever way the address was written.
  await form.getByLabel('אימייל').fill('Ella.Navon@Example.test')
  // Only the last letter differs from the valid code. The refusal quotes the code in capitals
  // although it was typed in small letters, so case doesn't matter here either.
  await form.getByLabel('קוד חבר שהזמין').fill('uri4k7x')
  await form.getByRole('button', { name: 'הוסף מתאמן' }).click()
  await expect(form).toContainText('קוד ההפניה "URI4K7X" לא מוכר')
  await form.getByLabel('קוד חבר שהזמין').fill('uri4k7p')
  // After a lost answer the coach can only press again. That second press must end in the ordinary
  // success, with the referral recorded, and not in the refusal for an address that is already
  // registered.
  const mend = await loseAnswer(panel, 'rest/v1/transaction')
  await form.getByRole('button', { name: 'הוסף מתאמן' }).click()
  await expect(form).toContainText('אין חיבור לשרת')
  mend()
  await form.getByRole('button', { name: 'הוסף מתאמן' }).click()
  await notice(panel, 'אלה נבון נוסף בהצלחה ✓ · הפניה נרשמה 🎁')
  await expect(form).toBeHidden()
  await expect(trainee(panel, 'אלה נבון')).toBeVisible()

  // A new context shares no cookies or storage with the coach's panel, so the phone starts signed
  // out.
  const phone = await (await browser.newContext()).newPage()
  await phone.goto('/login/')
  await phone.getByLabel('כתובת אימייל').fill('ella.navon@example.test')
  await phone.getByLabel('סיסמה', { exact: true }).fill('0501234567') // nobody gave her a password
  await phone.keyboard.press('Enter')
  await phone.getByRole('button', { name: 'אין סיסמה?' }).click()
  await expect(phone.getByText('קישור נשלח')).toBeVisible()
  // The link opens in the same context as the login page, so both tabs share one session, apart
  // from the coach's.
  const tab = await phone.context().newPage()
  await tab.goto(await newestLink(town, 'ella.navon@example.test'))
  await tab.waitForURL('/dashboard/')
})

// Two tabs hold the same alert open. The first one answers it, the second must be turned down, and
// the messages table shows that the trainee was written to once.
test('from the bell, a coach writes to a trainee who may leave, which closes the alert', async ({
  panel,
  sql,
}) => {
  const bell = panel.getByRole('button', { name: 'התראות' })
  await expect(bell).toHaveText('9+')
  await bell.click()
  await panel.getByRole('button', { name: 'עומר קדוש — סיכון נטישה 100%' }).click()

  // The second tab has to open the alert before the first one sends. Afterwards there would be no
  // outdated dialog left to press.
  const desk = await secondTab(panel)
  await desk.getByRole('button', { name: 'התראות' }).click()
  await desk.getByRole('button', { name: 'עומר קדוש — סיכון נטישה 100%' }).click()

  const alertOn = (page: Page) => page.getByRole('dialog', { name: 'עומר קדוש בסיכון נטישה' })
  const alert = alertOn(panel)
  const message = alert.getByLabel('הודעת החזרה מוכנה')
  // Spaces alone count as no message. The alert stays open, so the real text can be filled in
  // next.
  await message.fill('  ')
  await alert.getByRole('button', { name: 'שלח בצ׳אט' }).click()
  await notice(panel, 'אין הודעה לשליחה')
  await message.fill('עומר, 20 דקות ביום שישי?')
  const mend = await loseAnswer(panel, 'rest/v1/transaction')
  await alert.getByRole('button', { name: 'שלח בצ׳אט' }).click()
  await notice(panel, 'אין חיבור')
  mend()
  await alert.getByRole('button', { name: 'שלח בצ׳אט' }).click()
  await notice(panel, 'ההודעה נשלחה בצ׳אט ✓')
  await expect(alert).toBeHidden()
  await alertOn(desk).getByRole('button', { name: 'שלח בצ׳אט' }).click()
  await notice(desk, 'ההתראה כבר טופלה')

  // Send was pressed four times: with blank text, with a lost answer, with success, and from the
  // other tab. Exactly one row may come of it. The one-minute window keeps older messages of this
  // chat out of the comparison.
  const sent = await sql`select sender_email, content from messages
    where client_email = 'omer@example.test' and created_at > now() - interval '1 minute'`
  expect(sent).toEqual([{ sender_email: 'roni@example.test', content: 'עומר, 20 דקות ביום שישי?' }])

  // Listening starts before the event is dispatched and is awaited after it. The other way round,
  // a quick response could pass unnoticed and the test would wait in vain.
  const reloaded = panel.waitForResponse('**/churn_alerts/select')
  await panel.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await reloaded
  // The alert that remains is checked first. A count of zero for the closed one would also hold on
  // a list that isn't drawn yet.
  await expect(panel.getByRole('button', { name: '🚨 70%' })).toBeVisible()
  await expect(panel.getByRole('button', { name: '🚨 100%' })).toHaveCount(0)
  await panel.reload()
  await expect(panel.getByRole('button', { name: '🚨 70%' })).toBeVisible()
  await expect(panel.getByRole('button', { name: '🚨 100%' })).toHaveCount(0)
  await expect(bell).toHaveText('')
})

test('pain noted in a trainee’s journal leads to the notes on its exercise, on that trainee’s card', async ({
  panel,
  sql,
}) => {
  // It works even if the exercise is no longer in the plan.
  await sql`delete from training_plans where client_email = 'dana@example.test'`
  const pain = panel.getByRole('button', { name: 'כאב חד בכתף ימין' })
  await expect(pain).toBeVisible()
  // Written straight to the database, so the open lobby learns of it only when it loads its data
  // again.
  await sql`insert into exercise_notes (client_email, exercise_key, note, kind)
    values ('uri@example.test', 'סקוואט', 'הברך נתפסה', 'pain')`
  // Moves the page's date ahead by 6 × 60,000 ms, which is six minutes. A fixed time holds the
  // date still but lets timers run, so the page goes on working.
  await panel.clock.setFixedTime(Date.now() + 6 * 60_000) // the lobby stays open, and its data gets old
  await panel.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await expect(panel.getByRole('button', { name: 'הברך נתפסה' })).toBeVisible()

  await pain.click()
  const notes = panel.getByRole('dialog', { name: 'לחיצת חזה במכונה בישיבה' })
  await expect(notes).toContainText('כאב חד בכתף ימין')
  await panel.keyboard.press('Escape')
  // With the notes closed, the card underneath must be Dana's. This shows that the press also led
  // to the right trainee and didn't just open a dialog over the lobby.
  await expect(panel.getByRole('heading', { level: 1, name: 'דנה לוי' })).toBeVisible()
})

test('an alarm comes first in the bell and the lobby, until the coach has handled it or answered', async ({
  panelOf,
  sql,
}) => {
  // With the table emptied, the numbers on the bell come only from the rows inserted below.
  await sql`truncate coach_notifications`
  const about = {
    coach_email: 'roni@example.test',
    client_email: 'uri@example.test',
    client_name: 'אורי כהן',
  }
  // Writes an open alarm that is as old as `ago` says, such as '5 hours', which the query casts to
  // an interval.
  const tell = (kind: string, text: string, ago: string) => sql`
    insert into coach_notifications (coach_email, client_email, client_name, is_open, created_at, data)
    values (${about.coach_email}, ${about.client_email}, ${about.client_name}, true, now() - ${ago}::interval, ${sql.json({ kind, text })})`
  // The urgent question is made older than the concern. Sorted by time alone it would come after
  // it, so its first place in the list shows that urgency goes before age.
  await tell('urgent_question', 'אני רוצה למות', '5 hours')
  await tell('concern', 'יש לי שאלה על הקבלה', '4 hours')
  // One ordinary notice for each trainee of this coach. It names neither is_open nor created_at,
  // so the table's defaults apply.
  await sql`insert into coach_notifications (coach_email, client_email, data)
    select ${about.coach_email}, email, '{"day_name":"אימון"}' from clients where coach_email = ${about.coach_email}`

  // Opened only now, so that the first load already finds the alarms and notices above.
  const panel = await panelOf('senior')
  const bell = panel.getByRole('button', { name: 'התראות' })
  await bell.click()
  const first = panel.getByRole('dialog').getByRole('listitem').first()
  await expect(first).toContainText('דחוף — אורי כהן')
  await expect(first).toContainText('אני רוצה למות')
  await expect(panel.getByRole('dialog')).toContainText('חשוב — אורי כהן')
  // Two open rows were inserted, but only the urgent one still counts after the bell was opened.
  // The concern and the ordinary notices no longer do.
  await expect(bell).toHaveText('1') // however often it is opened
  await panel.keyboard.press('Escape')

  const attention = panel.getByRole('region', { name: 'דורשים תשומת לב' })
  // A locator is looked up anew at each use. The line must therefore keep its first place after it
  // is marked as handled, or the button to take that back wouldn't be found.
  const line = attention.getByRole('listitem').first()
  const handled = line.getByRole('button', { name: '✓ טופל' })
  await expect(line).toContainText('אני רוצה למות')
  await handled.click()
  await expect(bell).toHaveText('')
  await expect(handled).toHaveAttribute('aria-pressed', 'true') // a mistaken press can be taken back
  // Taking it back also leaves the alarm open for the next step, where the answer in the chat must
  // close it without any press on the button.
  await handled.click()
  await expect(bell).toHaveText('1')

  await line.getByRole('button', { name: 'אני רוצה למות' }).click()
  const field = panel.locator('.chat-composer textarea')
  await field.fill('אני איתך. מתקשר עכשיו')
  await field.press('Enter')
  await expect(bell).toHaveText('')
  await panel.reload()
  await panel.getByRole('button', { name: 'בית' }).click()
  // Waits for the lobby to be drawn after the reload, so that the missing text is judged on the
  // new page.
  await expect(attention).toBeVisible()
  await expect(attention).not.toContainText('אני רוצה למות')
})

test('opening the bell marks its notices as read, and a finished workout leads to its log', async ({
  panel,
  sql,
}) => {
  const bell = panel.getByRole('button', { name: 'התראות' })
  await expect(bell).toHaveText('9+')
  // Offset 9 skips the nine latest workouts and takes the tenth, so the notice has to find its own
  // log and can't just open the newest one. Only created_at changes; log_date keeps its place in
  // that order.
  const [log] = await sql`
    update workout_logs set created_at = now() where id = (
      select id from workout_logs where client_email = 'uri@example.test' order by log_date desc offset 9 limit 1)
    returning id, day_name`
  // The driver returns bigint columns as strings, and Number makes log_id a number in the JSON in
  // any case. The 147 minutes serve to find this notice in the list.
  await sql`insert into coach_notifications ${sql({
    coach_email: 'roni@example.test',
    client_email: 'uri@example.test',
    data: { day_name: log!.day_name, duration_min: 147, log_id: Number(log!.id) },
  })}`
  await bell.click()
  // Within this test the name hides the imported `notice` helper, which can't be called here.
  const notice = panel.getByRole('dialog').getByRole('button', { name: '147 דק׳' })
  await expect(notice.getByLabel('חדש')).toBeVisible()
  await notice.click()
  await expect(panel.locator(`#workout-${log!.id}`).getByRole('button').first()).toHaveAttribute(
    'aria-expanded',
    'true',
  )
  await expect(panel.locator(`#workout-${log!.id}`)).toBeInViewport()

  await bell.click()
  await expect(notice.getByLabel('חדש')).toHaveCount(0)
  await expect(panel.getByRole('dialog').getByLabel('חדש').first()).toBeVisible() // stays marked until it is pressed
  await expect(bell).toHaveText('')
})

test('every other notice leads to the section with the details', async ({ panel, sql }) => {
  // The keys are the ids of the sections on the card, and `words` below uses the same keys. Two
  // entries share the kind renewal_due, so the reason has to decide between profile and package.
  const about = {
    debts: { kind: 'payment_claim', amount: 111, method: 'ביט' },
    profile: { kind: 'renewal_due', reason: 'period_ended' },
    package: { kind: 'renewal_due', reason: 'low_card', sessions_remaining: 1 },
  }
  const notices = Object.values(about).map((data) => ({
    coach_email: 'roni@example.test',
    client_email: 'uri@example.test',
    data,
  }))
  await sql`insert into coach_notifications ${sql(notices)}`

  // They are equally old, and the list reloads while the coach reaches for one: their order must not change.
  const bell = panel.getByRole('button', { name: 'התראות' })
  // The panel was already open when the rows were inserted, so it is loaded again.
  await panel.reload()
  await expect(bell).toHaveText('9+')
  const mend = await hang(panel, 'rpc/bell_notices')
  await bell.click()
  const lines = panel.getByRole('dialog').getByRole('listitem')
  // The new 222 notice will go on top and push these three down by one. What stands at 0 to 2 now
  // is expected at 1 to 3 afterwards.
  const before = (await lines.allTextContents()).slice(0, 3)
  await expect(bell).toHaveText('')
  await sql`insert into coach_notifications ${sql({ ...notices[0]!, data: { kind: 'payment_claim', amount: 222 } })}`
  mend()
  await expect(lines.first()).toContainText('222')
  // This reads the lines once, without waiting. The check for 222 just before it does wait, and so
  // makes sure that the new list is there.
  expect((await lines.allTextContents()).slice(1, 4)).toEqual(before)
  await panel.keyboard.press('Escape')

  // They are read now, but stay on the list, even if many trainees finish a workout.
  await sql`insert into coach_notifications (coach_email, client_email, data)
    select coach_email, client_email, '{}' from coach_notifications, generate_series(1, 50) where data ->> 'amount' = '222'`
  const words = { debts: '111', profile: 'תקופת הליווי הסתיימה', package: 'נשאר אימון אחד בכרטיסייה' }
  for (const [section, name] of Object.entries(words)) {
    // Pressing a notice leaves the list for the card, so the bell is opened again for each
    // section.
    await bell.click()
    await panel.getByRole('dialog').getByRole('button', { name }).first().click()
    const line = panel.locator(`#${section}`)
    await expect(line.getByRole('button').first()).toHaveAttribute('aria-expanded', 'true')
    await expect(line).toBeInViewport()
  }
})

test('a questionnaire goes from payment to work, and after that no other tab can refund it', async ({
  panelOf,
  sql,
}) => {
  const panel = await panelOf('owner')
  const row = (tab: Page, name = 'שחר אלבז') => tab.getByRole('listitem').filter({ hasText: name })
  await row(panel).getByRole('button', { name: 'שאלון מלא' }).click()
  const form = panel.getByRole('dialog', { name: 'שחר אלבז' })
  await expect(form.getByRole('img', { name: 'אישור תשלום' })).toBeVisible()
  await expect(form).toContainText('התשובות · 11')
  await form.getByRole('button', { name: 'אמת תשלום' }).click()
  await notice(panel, 'התשלום אומת ✓')

  // Opened after the payment is verified and before the work begins, so this tab still shows the
  // questionnaire as refundable. The check on its row makes sure that this state has loaded before
  // the first tab goes on.
  const other = await secondTab(panel)
  await expect(row(other)).toContainText('ניתן להחזר')

  await row(panel).getByRole('button', { name: 'התחלתי לעבוד' }).click()
  await panel.getByRole('dialog').getByRole('button', { name: 'אישור' }).click()
  await notice(panel, 'חלון ההחזר נסגר')
  // A questionnaire in work leaves the default list, and the button for showing all brings it
  // back.
  await expect(row(panel)).toHaveCount(0)
  await panel.getByRole('button', { name: 'הצג הכל' }).click()
  await expect(row(panel)).toContainText('🔒 בעבודה — אין החזר')
  await expect(row(panel, 'ניר עזרא')).toContainText('🔁 הוחזר')

  // This tab hasn't been reloaded and still offers the refund, so the refusal must come when the
  // change is sent.
  await row(other).getByRole('button', { name: 'שחר אלבז' }).click()
  await row(other).getByRole('button', { name: 'עוד' }).click()
  await other.getByRole('menuitem', { name: 'החזר' }).click()
  await other.getByRole('dialog').getByRole('button', { name: 'אישור' }).click()
  await notice(other, 'השאלון לא עודכן')
  // The notice alone wouldn't show that nothing was written. Both columns must be as they were
  // after the payment was verified.
  const [stored] =
    await sql`select payment_status, refunded_at from intake_forms where full_name = 'שחר אלבז'`
  expect(stored).toEqual({ payment_status: 'verified', refunded_at: null })
})
