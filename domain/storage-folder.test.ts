import { expect, test } from 'vitest'
import { storageWho } from './storage-folder.ts'

test.each([
  ['dana.levi+gym@example.test', 'dana.levigym@example.test'],
  ['דנה@דוגמה.ישראל', 'cu6m931'], // the database's storage rules compute the same hash
  ['דנה1@דוגמה.il', '1@.il'],
])('%s uploads to the folder %s', (address, folder) => {
  expect(storageWho(address)).toBe(folder)
})
