/** Who presses twice where once was enough loses nothing. */
import { expect, openPlan, openTrainee, test } from './road.ts'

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
