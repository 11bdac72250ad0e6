/** The small tools on a trainee's card: freeze, notes, injuries, photos. */
import type { Page } from '@playwright/test'
import type { Sql } from 'postgres'
import { addDays } from '../domain/calendar.ts'
import { calendarDay } from '../example/days.ts'
import {
  expect,
  hang,
  loseAnswer,
  notice,
  openPlan,
  openTrainee,
  retry,
  secondTab,
  test,
  unfold,
} from './road.ts'

/** Opens the same card in a second tab. */
async function cardBeside(panel: Page, name: string) {
  const tab = await secondTab(panel)
  // The caller relies on this tab having loaded the card before something changes in the first
  // one, so it waits for the name to appear.
  await expect(tab.getByRole('heading', { level: 1, name })).toBeVisible()
  return tab
}

/**
 * Takes the days as text, because callers also type a word after the number or a number that is
 * too large. It doesn't wait for an outcome: a freeze may succeed or be refused.
 */
async function freeze(panel: Page, days: string) {
  await unfold(panel, 'הקפאת מנוי')
  await panel.getByRole('button', { name: '❄️ הקפא לתקופה' }).click()
  await panel.getByLabel('ימי הקפאה').fill(days)
  await panel.getByRole('button', { name: '❄️ הקפא', exact: true }).click()
}

/** Returns the trainee's freeze, the end of their coaching, and the last message in their chat. */
async function periodOf(sql: Sql, email: string) {
  // Messages written at the same moment are told apart by the higher id. Dates are read as text so
  // that they can be compared with plain calendar days.
  const [row] = await sql`
    select frozen_until::text as frozen, coaching_end::text as end, (
      select content from messages where client_email = email order by created_at desc, id desc limit 1) as told
    from clients where email = ${email}`
  return row as unknown as { frozen: string | null; end: string; told: string }
}

test('each freeze extends the coaching once, also from two tabs, and ending one takes its days back', async ({
  panel,
  sql,
}) => {
  const noam = 'noam@example.test'
  await sql`update clients set coaching_end = ${calendarDay(3)} where email = ${noam}`
  await sql`insert into client_packages (client_email, coach_email, end_date)
    values (${noam}, 'roni@example.test', ${calendarDay(3)})`
  // Read before either freeze, as the fixed point for both later checks.
  const { end } = await periodOf(sql, noam)
  await openTrainee(panel, 'נועם פרץ')
  await expect(panel.locator('#package')).toContainText('מסיים בקרוב')
  // Opened before the first freeze, so this tab still shows the trainee as active when it sends
  // its own.
  const other = await cardBeside(panel, 'נועם פרץ')

  await freeze(panel, '10 ימים')
  await notice(panel, 'המנוי הוקפא ל-10 ימים ❄️')
  await expect(panel.locator('#package')).toContainText('מוקפא')
  // One day above the limit of 365. The form must stay open, since the next step corrects the
  // number in it.
  await freeze(other, '366')
  await expect(other.getByText('הזן מספר ימים בין 1 ל-365')).toBeVisible()
  await other.getByLabel('ימי הקפאה').fill('10')
  await other.keyboard.press('Enter')
  await notice(other, 'המנוי הוקפא ל-10 ימים ❄️')
  // The end moves by ten days in total, from day 3 to day 13. Two freezes of ten days that were
  // simply added up would give day 23.
  expect(await periodOf(sql, noam)).toEqual({
    frozen: calendarDay(10),
    end: addDays(end, 10),
    told: expect.stringContaining('המנוי שלך הוקפא ל-10 ימים'),
  })

  await loseAnswer(panel, 'rest/v1/transaction', 1)
  await panel.getByRole('button', { name: 'בטל הקפאה — הפשר עכשיו' }).click()
  await notice(panel, 'המנוי הופשר ☀️')
  await expect(panel.getByRole('button', { name: '❄️ הקפא לתקופה' })).toBeVisible()
  const told = expect.stringContaining('המנוי הופשר')
  // The days come off again in full, so the end is what it was before both freezes. A repeat after
  // the lost answer must not take them off twice.
  expect(await periodOf(sql, noam)).toEqual({ frozen: null, end, told })
})

test('a deputy is offered no freeze; one that is refused is reported to the coach, and the trainee hears nothing', async ({
  panel,
  panelOf,
  sql,
}) => {
  const zehava = 'zehava@example.test'
  const before = await periodOf(sql, zehava)
  const deputy = await panelOf('deputy')
  await openTrainee(deputy, 'זהבה פרידמן')
  // Waits for a part that the deputy may see. The check for no freeze would otherwise pass while
  // the card was still loading.
  await expect(deputy.getByRole('heading', { name: 'יומן הערות פרטי' })).toBeVisible()
  await expect(deputy.getByRole('heading', { name: 'הקפאת מנוי' })).toHaveCount(0) // it's not theirs to offer

  await openTrainee(panel, 'זהבה פרידמן')
  // The trainee passes to another coach while the first one's card is open, so the button is still
  // there but the server has to refuse.
  await sql`update clients set coach_email = 'galit@example.test' where email = ${zehava}`
  await freeze(panel, '14')
  await notice(panel, 'אין הרשאה למתאמן הזה')
  await expect(panel.getByRole('button', { name: '❄️ הקפא לתקופה' })).toBeVisible()
  // Compares the freeze, the end of coaching and the last message at once. The last of these shows
  // that the trainee wasn't told of a freeze that never happened.
  expect(await periodOf(sql, zehava)).toEqual(before)
})

test('a note can be written and deleted, and a diary that failed to load is not shown as empty', async ({
  panel,
  sql,
}) => {
  await openTrainee(panel, 'גיא חדד')
  await unfold(panel, 'יומן הערות פרטי')
  const diary = panel.locator('#notes')
  await expect(diary).toContainText('אין הערות עדיין')
  await diary.getByLabel('סוג').selectOption('📞 שיחה')
  await diary.getByLabel('הערה חדשה').fill('מתחתן ביוני, <b>חיטוב</b> מאפריל')
  const hear = await loseAnswer(panel, 'rest/v1/transaction')
  // This first attempt may be stored although the coach is told that there is no connection.
  await diary.getByLabel('הערה חדשה').press('Enter')
  await notice(panel, 'אין חיבור')
  hear()
  const mend = await hang(panel, 'rest/v1/transaction')
  // Sends the text that the field has kept, while the answer is held. The next line types a new
  // note over it before that answer arrives.
  await diary.getByLabel('הערה חדשה').press('Enter')
  await diary.getByLabel('הערה חדשה').fill('לשאול על התפריט')
  mend()
  await notice(panel, 'נשמר ביומן ✓')
  await expect(diary.getByLabel('הערה חדשה')).toHaveValue('לשאול על התפריט') // typed while the first was saved
  // One note, not two: the attempt with the lost answer and its repeat count as the same note.
  await expect(diary).toContainText('יומן הערות פרטי (1)')
  // The tags must show up as the characters that were typed, not turn the word bold.
  await expect(diary.getByRole('listitem')).toContainText('מתחתן ביוני, <b>חיטוב</b> מאפריל')
  await expect(diary.getByRole('listitem')).toContainText('שיחה ·')

  // Breaks only the reading of notes. After the reload the diary must say that it couldn't load,
  // and not claim to be empty.
  await panel.route('**/rest/v1/client_notes/select', (route) => route.abort())
  await panel.reload()
  await expect(diary).toContainText('ההערות לא נטענו')
  await retry(diary, () => panel.unroute('**/rest/v1/client_notes/select'))
  await diary.getByRole('button', { name: 'מחק הערה' }).click()
  await expect(diary).toContainText('אין הערות עדיין')
  expect(await sql`select from client_notes where client_email = 'guy@example.test'`).toHaveLength(0)
})

test('injuries added in two tabs are both kept, and one whose answer got lost is stored once', async ({
  panel,
}) => {
  await openTrainee(panel, 'עידו שפירא')
  const other = await cardBeside(panel, 'עידו שפירא')
  await unfold(panel, 'פציעות')
  const mend = await loseAnswer(panel, 'rest/v1/transaction')
  await panel.locator('#injuries').getByRole('button', { name: '+ הוסף' }).click()
  await panel.getByRole('textbox', { name: 'תיאור הפציעה' }).fill('כתף שמאל')
  await panel.keyboard.press('Enter')
  await notice(panel, 'אין חיבור לשרת')
  mend()
  await panel.locator('#injuries').getByRole('button', { name: '+ הוסף' }).click()
  await expect(panel.getByRole('textbox', { name: 'תיאור הפציעה' })).toHaveValue('כתף שמאל')
  // Leaves the kept text behind, so the loop below enters the same injury from the start, as a
  // coach who doubts the first attempt would.
  await panel.getByRole('button', { name: 'ביטול' }).click()
  for (const [tab, injury] of [
    [panel, 'כתף שמאל'],
    [other, 'ברך ימין'],
  ] as const) {
    await unfold(tab, 'פציעות')
    await tab.locator('#injuries').getByRole('button', { name: '+ הוסף' }).click()
    await tab.getByRole('textbox', { name: 'תיאור הפציעה' }).fill(injury)
    await tab.keyboard.press('Enter')
    await notice(tab, 'פציעה נוספה')
  }
  // Two means one shoulder and one knee. The shoulder was sent twice from the first tab, and a
  // second copy of it would make three.
  await expect(other.locator('#injuries')).toContainText('פציעות (2)')
  await panel.getByRole('button', { name: 'הסר: כתף שמאל' }).click()
  await notice(panel, 'הוסר')
  // This tab never added the knee itself. Seeing it after the removal shows that removing the
  // shoulder didn't write back an old list.
  await expect(panel.locator('#injuries')).toContainText('ברך ימין')
  await expect(panel.locator('#injuries')).not.toContainText('כתף שמאל')
})

test('a plan saved as a template can be applied to another trainee, and is stored only by a save', async ({
  panel,
  sql,
}) => {
  await openTrainee(panel, 'עידו שפירא')
  await (await openPlan(panel)).getByRole('button', { name: 'עוד לתוכנית' }).click()
  await panel.getByRole('menuitem', { name: '💾 שמור כתבנית' }).click()
  await panel.getByRole('textbox', { name: 'שם התבנית' }).fill('כוח לחורף')
  await panel.keyboard.press('Enter')
  await notice(panel, 'התבנית נשמרה 📚 ✓')

  await openTrainee(panel, 'בן רביבו')
  const templates = (await openPlan(panel)).getByRole('button', { name: '📚 תבניות' })
  await templates.click()
  // The locator is looked up anew each time it is used, so it also serves after the list is closed
  // and opened again for the deletion.
  const template = panel.getByRole('listitem').filter({ hasText: 'כוח לחורף' })
  await template.getByRole('button', { name: '↧ החל על המתאמן' }).click()
  await panel.getByRole('button', { name: 'בלי משקלים' }).click()
  await notice(panel, 'התבנית הוחלה — בדוק ולחץ שמור ✓')
  await expect(panel.locator('#training')).toContainText('יש שינויים שלא נשמרו')
  // Applying the template only fills the form; the coach's save is what stores a plan. Until then
  // the trainee has none.
  expect(await sql`select from training_plans where client_email = 'ben@example.test'`).toHaveLength(0)

  await panel.getByRole('button', { name: 'עוד לתוכנית' }).click()
  await panel.getByRole('menuitem', { name: '📚 תבניות' }).click()
  await template.getByRole('button', { name: 'מחק את כוח לחורף' }).click()
  await panel.getByRole('button', { name: 'מחק', exact: true }).click()
  await expect(template).toHaveCount(0)
})

test('body photos open for the coach, but not for the deputy', async ({ panel, panelOf }) => {
  await openTrainee(panel, 'זהבה פרידמן')
  await unfold(panel, 'אלבום התקדמות')
  await expect(panel.locator('#album')).toContainText('אין תמונות עדיין')
  await openTrainee(panel, 'אורי כהן')
  // Brings the album into view, so that a picture that loads only when it is seen gets the chance
  // to.
  await panel.locator('#album').scrollIntoViewIfNeeded()
  const photo = panel.locator('#album a').first()
  // The width is zero until a picture has really been decoded, so 450 proves more than the
  // presence of the image element.
  await expect(photo.locator('img')).toHaveJSProperty('naturalWidth', 450)
  // The request shares the panel's cookies and follows the link itself, so the full picture is
  // checked as well as the one in the album.
  expect((await panel.request.get((await photo.getAttribute('href'))!)).headers()['content-type']).toBe(
    'image/webp',
  )

  const deputy = await panelOf('deputy')
  await openTrainee(deputy, 'אורי כהן')
  await unfold(deputy, 'אלבום התקדמות')
  await deputy.locator('#album').scrollIntoViewIfNeeded()
  // The same trainee's album has to say that the photos are unavailable, which is not the same as
  // the empty album seen above.
  await expect(deputy.locator('#album')).toContainText('התמונות אינן זמינות')
})
