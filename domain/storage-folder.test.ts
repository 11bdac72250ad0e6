import { expect, test } from 'vitest'
import { storageWho } from './storage-folder.ts'

test.each([
  ['dana.levi+gym@example.test', 'dana.levigym@example.test'],
  ['דנה@דוגמה.ישראל', 'cu6m931'], // as the rules of the bucket have it
  ['דנה1@דוגמה.il', '1@.il'],
])('%s uploads to %s', (address, folder) => {
  expect(storageWho(address)).toBe(folder)
})
