import { expect, test } from 'vitest'
import { queueVisitor } from './visitors.ts'

test('two visitors are served at a time, a hundred wait, and any more are refused', async () => {
  let atWork = 0
  let most = 0
  let finish = () => {}
  const finished = new Promise<void>((done) => {
    finish = done
  })
  const visit = () =>
    queueVisitor(async () => {
      most = Math.max(most, ++atWork)
      await finished
      atWork--
      if (atWork) throw new Error('A failed request frees its slot too')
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
