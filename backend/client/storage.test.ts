/*
 * Sends a real query through a client with a faked `fetch`, to check that links to public stored
 * files come back under the address the client was connected with.
 */
import { expect, test } from 'vitest'
import { connect } from './client.ts'

/** Returns the text as a page at this address gets it in a row. */
async function seenAt(url: string, stored: string): Promise<unknown> {
  const sb = connect({ url, key: '', fetch: async () => Response.json([{ stored }]) })
  const { data } = await sb.from('messages').select()
  return (data as unknown as { stored: string }[])[0]!.stored
}

const phone = 'http://192.168.1.7:3000'
/**
 * The escaped `%40` and the query string follow the replaced part, so they must come through
 * unchanged.
 */
const logo = '/storage/v1/public/coach-assets/roni%40example.test/logo.png?t=1'

test.each([
  [
    'a link to a stored file gets the address that the page was opened at',
    `http://localhost:3000${logo}`,
    phone + logo,
  ],
  ['so does one from before a move to a new domain', `https://old.example${logo}`, phone + logo],
  [
    'also inside a document that is kept as text',
    `{"a":"http://localhost${logo}","b":"http://localhost${logo}"}`,
    `{"a":"${phone}${logo}","b":"${phone}${logo}"}`,
  ],
  ['other links stay unchanged', 'https://a.example/film.mp4 http://localhost:3000/login/', undefined],
])('%s', async (_rule, stored, seen = stored) => {
  // A row without a third value expects its text back as stored, because `undefined` triggers the
  // default of `seen`.
  expect(await seenAt(phone, stored)).toBe(seen)
})
