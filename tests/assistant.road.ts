/** The panel's assistant: it acts by the same rules as the card, and gives no answers from data it has not loaded. */
import type { Page } from '@playwright/test'
import { currentDay } from '../domain/calendar.ts'
import { expect, hang, list, test } from './road.ts'

/**
 * Returns as soon as the question is sent. Callers wait for the answer or the dialog themselves.
 */
async function ask(panel: Page, question: string): Promise<void> {
  await panel.getByLabel('שאלה לעוזר הפאנל').fill(question)
  await panel.keyboard.press('Enter')
}

const open = (panel: Page) => panel.getByRole('heading', { name: 'עוזר הפאנל' }).getByRole('button').click()

test('a freeze extends the currently stored end and shows in the list, and ending it takes nothing back', async ({
  panel,
  sql,
}) => {
  // Both dates are read as days from today, so the expected numbers hold on whatever day the test
  // runs. A trainee who is not frozen has null for frozen.
  const dana = () =>
    sql`select coaching_end - ${currentDay()}::date as "left", frozen_until - ${currentDay()}::date as frozen
      from clients where email = 'dana@example.test'`
  await open(panel)
  const [before] = await dana()
  // Renewed in the meantime.
  await sql`update clients set coaching_end = coaching_end + 30 where email = 'dana@example.test'`
  await ask(panel, 'הקפא את דנה 10')
  await expect(panel.getByText('דנה לוי הוקפא ל-10 ימים ❄️')).toBeVisible()
  // The renewal adds 30 days and the freeze 10. With 20 days left at first, 60 must remain.
  // Counting from the end the panel had loaded would give 30.
  expect(await dana()).toEqual([{ left: before!.left + 40, frozen: 10 }])
  await expect(list(panel).getByRole('listitem').filter({ hasText: 'דנה לוי' })).toContainText('❄️')

  await ask(panel, 'הפשר את דנה לוי')
  await expect(panel.getByText('דנה לוי הופשר ☀️')).toBeVisible()
  // Ending the freeze clears frozen_until only. The ten added days stay in the end of the
  // coaching.
  expect(await dana()).toEqual([{ left: before!.left + 40, frozen: null }])

  await ask(panel, 'הקפא דנה לוי 400')
  await expect(panel.getByText('הזן מספר ימים בין 1 ל-365')).toBeVisible()
})

test('a name that is only a part of a trainee’s is asked about, and the end of a freeze names the date that stays', async ({
  panel,
  sql,
}) => {
  // Reads both dates that a freeze changes, so comparing them before and after shows whether a
  // cancelled command wrote anything.
  const maya = () => sql`select frozen_until, coaching_end from clients where email = 'maya@example.test'`
  const told = () => sql`select client_email from messages where content like '👋 היי! רק בודק%'`
  const before = await maya()
  await open(panel)
  // Nobody is called מאי or איה.
  for (const [command, asked] of [
    ['הקפא את מאי 30', 'להקפיא את מאיה אברהם ל-30 ימים?'],
    ['הפשר מאי', 'להפשיר את מאיה אברהם?'],
    ['תזכורת לאיה', 'לשלוח תזכורת למאיה אברהם?'],
  ]) {
    await ask(panel, command!)
    // The question names the trainee in full, so the coach sees who was matched before anything
    // happens. Cancelling must leave both the dates and the messages as they were.
    await panel.getByRole('dialog', { name: asked }).getByRole('button', { name: 'ביטול' }).click()
    await expect(panel.getByText('הפעולה בוטלה')).toBeVisible()
  }
  expect([await maya(), await told()]).toEqual([before, []])

  // דנה is a whole word of the trainee's name, unlike the parts above, so the reminder goes out
  // without a question.
  await ask(panel, 'תזכורת לדנה')
  await expect(panel.getByText('נשלחה תזכורת לדנה לוי')).toBeVisible()
  expect(await told()).toEqual([{ client_email: 'dana@example.test' }])
  await ask(panel, 'הפשר את מאיה')
  await expect(
    panel.getByText(/מאיה אברהם הופשר ☀️ · הליווי עד [\d.]+, כולל הימים שההקפאה הוסיפה/),
  ).toBeVisible()
})

test('nobody is reported as free of debts before the debts have loaded', async ({ pageOf }) => {
  const panel = await pageOf('senior')
  // The request is held before the panel opens, so the debts are surely still missing when the
  // question is asked.
  const mend = await hang(panel, 'rpc/client_debts')
  await panel.goto('/coach/')
  await open(panel)
  await panel.getByRole('button', { name: 'מי חייב כסף' }).click()
  // An empty list would look just like one without debts. The assistant has to say that it is
  // loading, and gives the total only after mend().
  await expect(panel.locator('#assistant').getByRole('status')).toHaveText('טוען...')
  mend()
  await expect(panel.getByText('חייבים סה״כ')).toBeVisible()
})

test('an action waits for the shared trainees, and one that a deputy may not do is reported as refused', async ({
  pageOf,
  sql,
}) => {
  const panel = await pageOf('deputy')
  // Until the shared team arrives the panel cannot tell whether the trainee exists for this
  // deputy, so the command has to wait and not fail.
  const mend = await hang(panel, 'rpc/own_team')
  await panel.goto('/coach/')
  await open(panel)
  await ask(panel, 'הקפא את דנה 10')
  await expect(panel.getByText('🤖 בודק...')).toBeVisible()
  mend()
  await expect(panel.locator('#assistant').getByRole('alert')).toContainText('אין הרשאה למתאמן הזה')
  // The refusal has to hold in the database too, not only in the words on the screen.
  expect(await sql`select frozen_until from clients where email = 'dana@example.test'`).toEqual([
    { frozen_until: null },
  ])
})
