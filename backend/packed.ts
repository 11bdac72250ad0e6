/** Answers travel compressed: on a phone's line that is most of the waiting. Quickly, for each is made once. */
import { promisify } from 'node:util'
import { gzip } from 'node:zlib'

const packer = promisify(gzip)

/** What fits into one packet arrives no sooner for being smaller. */
const SMALL = 1400

/** An answer with this text, compressed if that is worth it and whoever asked can read it. */
export async function packed(request: Request, text: Uint8Array, answer: ResponseInit): Promise<Response> {
  const isPlain = text.length < SMALL || !/\bgzip\b/.test(request.headers.get('accept-encoding') ?? '')
  if (isPlain) return new Response(text as Uint8Array<ArrayBuffer>, answer)
  const headers = new Headers(answer.headers)
  headers.set('content-encoding', 'gzip')
  headers.delete('content-length')
  return new Response(await packer(text, { level: 1 }), { ...answer, headers })
}

/** The same for an answer that somebody else has made. */
export async function packedAnswer(request: Request, answer: Response): Promise<Response> {
  const { status, headers } = answer
  const isText = /^(text\/|application\/json)/.test(headers.get('content-type') ?? '')
  if (!isText || headers.has('content-encoding')) return answer
  return packed(request, new Uint8Array(await answer.arrayBuffer()), { status, headers })
}
