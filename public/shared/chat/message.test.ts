/*
 * Pins down how a chat message's look is derived from plain strings, without a page or a server.
 */
import { expect, test } from 'vitest'
import { avatarColor, fileKind, isBoard, noteSeconds, partsOf } from './message.ts'

// The extension must end the address or precede a "?", so `1.jpg.exe` is no image. For `mp4`, only
// the name can make it a voice note: "voice" in the address doesn't count.
test.each([
  ['1.JPG', 'א.jpg', 'image'],
  ['1.webp?v=2', null, 'image'],
  ['1_voice-note.webm', 'voice-note.webm', 'voice'],
  ['1_-----.mp4', 'הקלטה.mp4', 'voice'], // uploading replaces Hebrew letters in the address
  ['1_-----.mp4', 'סקוואט.mp4', 'video'],
  ['1_voice.mp4', 'סקוואט.mp4', 'video'],
  ['1.quicktime', null, 'video'],
  ['1.mp3', 'שיר.mp3', 'other'],
  ['1.pdf', 'voice.pdf', 'other'],
  ['1.jpg.exe', null, 'other'],
])('%s, called %s, is shown as %s', (address, name, kind) => {
  expect(fileKind(`https://files.example/messages/a/${address}`, name)).toBe(kind)
})

test('a voice note tells its length before it is loaded', () => {
  // The second has no `_42s` part; in the third, `.pdf` follows the one extension that the pattern
  // allows. Both give 0.
  const lengths = ['17_a1b2_42s_voice-note.m4a', '17_a1b2_voice-note.webm', '17_a1b2_42s_voice-note.webm.pdf']
  expect(lengths.map((name) => noteSeconds(`https://files.example/messages/a/${name}`))).toEqual([42, 0, 0])
})

test('a web address in a text ends before the punctuation that follows it', () => {
  expect(partsOf('ראה https://a.example/b?c=1, וגם (HTTP://d.example). https:// לא')).toEqual([
    'ראה ',
    'https://a.example/b?c=1',
    ', וגם (',
    'HTTP://d.example',
    '). https:// לא',
  ])
})

test('a message from the records board is recognised by its sender', () => {
  const row = { id: 1, content: '', file_url: null, file_name: null, created_at: '' }
  const is = (sender_email: string, sender_name: string | null) =>
    isBoard({ ...row, sender_email, sender_name })
  expect([is('system', null), is('a', 'SYSTEM'), is('a', 'טבלת השיאים'), is('a', 'דנה')]).toEqual([
    true,
    true,
    true,
    false,
  ])
})

test('an e-mail address always gets the same colour, even when its hash exceeds 32 bits', () => {
  const addresses = ['a', 'roni@example.test', 'a.rather.long.address.of.somebody@example.test']
  // For 'a', the hash is 97, and 97 % 10 picks index 7.
  expect(addresses.map(avatarColor)).toEqual(['#EC4899', '#84CC16', '#10B981'])
})
