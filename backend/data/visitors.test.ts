import { expect, test } from 'vitest'
import { asVisitor } from './visitors.ts'

test('two visitors are served at once, a hundred wait, and of a crowd the others are told to come again', async () => {
  let atWork = 0
  let most = 0
  let finish = () => {}
  const finished = new Promise<void>((done) => {
    finish = done
  })
  const visit = () =>
    asVisitor(async () => {
      most = Math.max(most, ++atWork)
      await finished
      atWork--
      if (atWork) throw new Error('One that fails leaves its place too')
    }).then(
      () => 'served',
      (error) => error.status ?? 'failed',
    )
  const crowd = Array.from({ length: 150 }, visit)
  finish()
  const answers = await Promise.all(crowd)
  expect(answers.filter((answer) => answer === 429)).toHaveLength(48)
  expect(most).toBe(2)
  expect(await visit()).toBe('served')
})
