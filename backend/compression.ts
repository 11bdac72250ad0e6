/** Compresses answers, because transfer is most of the wait on a phone. Uses the fastest level: each is sent once. */
import { promisify } from 'node:util'
import { gzip } from 'node:zlib'

const packer = promisify(gzip)

/** In bytes. An answer that fits into one network packet arrives no sooner when compressed. */
const SMALL = 1400

/** Returns an answer with this text, compressed if it is long enough and the client accepts gzip. */
export async function compressed(
  request: Request,
  text: Uint8Array,
  answer: ResponseInit,
): Promise<Response> {
  const isPlain = text.length < SMALL || !/\bgzip\b/.test(request.headers.get('accept-encoding') ?? '')
  if (isPlain) return new Response(text as Uint8Array<ArrayBuffer>, answer)
  const headers = new Headers(answer.headers)
  headers.set('content-encoding', 'gzip')
  headers.delete('content-length')
  return new Response(await packer(text, { level: 1 }), { ...answer, headers })
}

/** Compresses an existing answer, if it is text and not compressed yet. */
export async function compressedAnswer(request: Request, answer: Response): Promise<Response> {
  const { status, headers } = answer
  const isText = /^(text\/|application\/json)/.test(headers.get('content-type') ?? '')
  if (!isText || headers.has('content-encoding')) return answer
  return compressed(request, new Uint8Array(await answer.arrayBuffer()), { status, headers })
}
