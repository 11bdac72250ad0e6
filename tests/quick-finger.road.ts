/** Who presses twice where once was enough loses nothing. */
import { expect, notice, openPlan, openTrainee, test, unfold } from './road.ts'

test('a double click opens a question and does not answer it', async ({ panel, sql }) => {
  await openTrainee(panel, 'ליאת ממן')
  await panel.getByRole('button', { name: 'כרטיס קשר' }).click()
  await panel.getByRole('button', { name: 'מחק לקוח' }).dblclick()
  const question = panel.locator('dialog.ask[open]')
  await expect(question).toContainText('למחוק את ליאת ממן?')
  await question.getByRole('button', { name: 'מחק' }).dblclick()
  await expect(question).toContainText('אישור סופי')
  await panel.waitForTimeout(500) // a click that got through would have deleted her by now
  await expect(question).toContainText('אישור סופי')
  expect(await sql`select from clients where name = 'ליאת ממן'`).toHaveLength(1)
})

test('a double click removes one set, not also the next, which slides under the finger', async ({
  panel,
}) => {
  await openTrainee(panel, 'נועם פרץ')
  const exercise = (await openPlan(panel)).getByRole('article').first()
  await exercise.locator('.line').click()
  const removal = exercise.getByRole('button', { name: /^הסר סט/ })
  const before = await removal.count()
  await removal.first().dblclick()
  await expect(removal).toHaveCount(before - 1)
  await removal.first().click()
  await expect(removal).toHaveCount(before - 2)
})

test('who types no number or no day over one does not send the former one with the same press', async ({
  panel,
  sql,
}) => {
  await openTrainee(panel, 'איתן שרון')
  await unfold(panel, 'קבלות')
  await panel.getByRole('button', { name: '+ הנפק קבלה' }).click()
  const window = panel.getByRole('dialog')
  await window.getByLabel('תיאור השירות').fill('ליווי')
  const amount = window.getByLabel('סכום')
  await amount.fill('500')
  await amount.fill('3o0')
  await window.getByRole('button', { name: 'הנפק והדפס' }).click()
  await notice(panel, 'זה לא מספר: 3o0')
  await window.getByLabel('תאריך').fill('31.2.2026')
  await window.getByRole('button', { name: 'הנפק והדפס' }).click()
  await notice(panel, 'התאריך לא מתאים: 31.2.2026')
  await amount.fill('3000000000000')
  await panel.keyboard.press('Enter')
  await expect(window.getByText('המספר גדול מדי')).toBeVisible()
  expect(await sql`select from receipts where description = 'ליווי'`).toHaveLength(0)
})
