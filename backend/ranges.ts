/** Answers requests for part of a file. Safari plays only videos whose server can do this. */

/**
 * Completes the headers of an answer, and returns its status and the bytes to send. There are none if the browser has
 * this version already, or if the range is outside the file.
 */
export function partToSend(
  request: Request,
  headers: Headers,
  etag: string,
  size: number,
): { start: number; end: number; status: 200 | 206 } | { status: 304 | 416 } {
  headers.set('accept-ranges', 'bytes')
  headers.set('etag', etag)
  if (request.headers.get('if-none-match') === etag) return { status: 304 }
  const wanted = rangeOf(request, etag, size)
  if (wanted === 'outside') {
    headers.set('content-range', `bytes */${size}`)
    return { status: 416 }
  }
  const { start, end } = wanted ?? { start: 0, end: size - 1 }
  headers.set('content-length', String(end - start + 1))
  if (wanted) headers.set('content-range', `bytes ${start}-${end}/${size}`)
  return { start, end, status: wanted ? 206 : 200 }
}

/** Returns the requested range, or null to send the whole file: for several ranges, or a range of an older version. */
function rangeOf(
  request: Request,
  etag: string,
  size: number,
): { start: number; end: number } | 'outside' | null {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(request.headers.get('range') ?? '') ?? []
  const version = request.headers.get('if-range')
  if ((!from && !to) || (version && version !== etag)) return null
  const start = from ? Number(from) : Math.max(size - Number(to), 0)
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1
  return start > end ? 'outside' : { start, end }
}
