import { expect, test } from 'vitest'
import { MB, refuseManyValues } from './body.ts'
import { MemoryLimit } from './large-bodies.ts'

test('large bodies wait for memory, in total and per person, and small bodies never wait', async () => {
  const limit = new MemoryLimit(10 * MB, 4 * MB)
  const atWork: string[] = []
  const finish: (() => void)[] = []
  const send = (person: string, megabytes: number) =>
    limit.run(megabytes * MB, person, async () => {
      atWork.push(`${person} ${megabytes}`)
      await new Promise<void>((done) => finish.push(done))
    })
  const sent = [
    send('dana', 3),
    send('dana', 2),
    send('uri', 50),
    send('noa', 3),
    send('ido', 1),
    send('dana', 0),
  ]
  await new Promise(setImmediate)
  expect(atWork).toEqual(['dana 0', 'dana 3', 'uri 50', 'noa 3'])
  while (finish.length) {
    finish.shift()!()
    await new Promise(setImmediate)
  }
  await Promise.all(sent)
  expect(atWork.slice(4).sort()).toEqual(['dana 2', 'ido 1'])
})

test('a body with millions of tiny values is refused, one with a long text is not', () => {
  expect(() => refuseManyValues(`[${'[],'.repeat(1_000_000)}[]]`)).toThrow('too many values')
  expect(() => refuseManyValues('['.repeat(1_000_000))).toThrow('too many values')
  expect(() => refuseManyValues(JSON.stringify({ photo: 'x'.repeat(10 * MB) }))).not.toThrow()
})
