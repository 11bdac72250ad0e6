/** Generates load for `npm run bench`: many clients that repeat the same request, in a separate process. */
import { connect } from 'node:net'

export interface Load {
  url: string
  /** The clients take turns with these. */
  people: { token: string; body: string }[]
  clients: number
  seconds: number
}

export interface LoadResult {
  requests: number
  failures: string[]
}

const { url, people, clients, seconds } = JSON.parse(process.argv[2]!) as Load
const { hostname, port, pathname } = new URL(url)
const requests = people.map(({ token, body }) =>
  [
    `POST ${pathname} HTTP/1.1`,
    `host: ${hostname}`,
    `authorization: Bearer ${token}`,
    'content-type: application/json',
    `content-length: ${Buffer.byteLength(body)}`,
    '',
    body,
  ].join('\r\n'),
)

const result: LoadResult = { requests: 0, failures: [] }
const until = Date.now() + seconds * 1000
await Promise.all(Array.from({ length: clients }, (_, index) => client(requests[index % requests.length]!)))
process.send!(result)

/** Sends one request at a time over one connection. Only counts the answers: parsing would slow the benchmark. */
function client(request: string): Promise<void> {
  return new Promise((done) => {
    const socket = connect(Number(port), hostname)
    let missing = 0
    socket.setNoDelay()
    socket.on('connect', () => socket.write(request))
    socket.on('data', (part) => {
      if (missing <= 0) missing = lengthOf(part)
      missing -= part.length
      if (missing > 0) return
      if (Date.now() < until) socket.write(request)
      else socket.end()
    })
    socket.on('error', (error) => result.failures.push(error.message))
    socket.on('close', () => done())
  })
}

/** Returns the length of the answer that begins with this chunk, in bytes, and counts it. */
function lengthOf(part: Buffer): number {
  const end = part.indexOf('\r\n\r\n') + 4
  const head = part.toString('latin1', 0, end)
  if (head.startsWith('HTTP/1.1 200')) result.requests++
  else result.failures.push(part.toString())
  return end + Number(/content-length: (\d+)/i.exec(head)?.[1])
}
