/** Many clients that ask one question over and over, in a process of their own. */
import { connect } from 'node:net'

export interface Load {
  url: string
  path: string
  token: string
  body: string
  clients: number
  seconds: number
}

export interface LoadResult {
  requests: number
  failures: string[]
}

const { url, path, token, body, clients, seconds } = JSON.parse(process.argv[2]!) as Load
const { hostname, port } = new URL(url)
const request = [
  `POST ${path} HTTP/1.1`,
  `host: ${hostname}`,
  `authorization: Bearer ${token}`,
  'content-type: application/json',
  `content-length: ${Buffer.byteLength(body)}`,
  '',
  body,
].join('\r\n')

const result: LoadResult = { requests: 0, failures: [] }
const until = Date.now() + seconds * 1000
await Promise.all(Array.from({ length: clients }, client))
process.send!(result)

/** One connection, one question at a time. */
function client(): Promise<void> {
  return new Promise((done) => {
    const socket = connect(Number(port), hostname)
    let text = ''
    socket.setNoDelay()
    socket.on('connect', () => socket.write(request))
    socket.on('data', (part) => {
      text += part
      const end = text.indexOf('\r\n\r\n')
      const length = Number(/content-length: (\d+)/i.exec(text)?.[1])
      if (end < 0 || Buffer.byteLength(text) < end + 4 + length) return
      if (text.startsWith('HTTP/1.1 200')) result.requests++
      else result.failures.push(text)
      text = ''
      if (Date.now() < until) socket.write(request)
      else socket.end()
    })
    socket.on('error', (error) => result.failures.push(error.message))
    socket.on('close', () => done())
  })
}
