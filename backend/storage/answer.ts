/**
 * Serves a stored file, whole or the range that a video player requests.
 *
 * Strangers can upload to the open buckets, and pages keep their sessions in the storage of the same origin. So only
 * types that a browser can't execute are displayed. Everything else is downloaded, with a content type that no page
 * accepts as a script or stylesheet.
 */
import { read } from './disk.ts'
import { notFound } from './refusals.ts'

export interface StoredFile {
  id: string
  path: string
  content_type: string
  size: number
}

const pictures = /^image\/(png|jpe?g|gif|webp|avif|bmp|hei[cf]|tiff|x-icon|vnd\.microsoft\.icon)$/
const shownInPlace = (type: string) =>
  pictures.test(type) || /^(audio|video)\//.test(type) || type === 'application/pdf'

export async function answerWith(dataDir: string, file: StoredFile, request: Request, caching: string) {
  const etag = `"${file.id}"`
  const headers = new Headers({
    ...dressOf(file),
    'accept-ranges': 'bytes',
    'cache-control': `${caching}, max-age=3600`,
    etag,
    'x-content-type-options': 'nosniff',
  })
  if (request.headers.get('if-none-match') === etag) return new Response(null, { status: 304, headers })

  const wanted = rangeOf(request, etag, file.size)
  if (wanted === 'outside') {
    headers.set('content-range', `bytes */${file.size}`)
    return new Response(null, { status: 416, headers })
  }
  const { start, end } = wanted ?? { start: 0, end: file.size - 1 }
  headers.set('content-length', String(end - start + 1))
  if (wanted) headers.set('content-range', `bytes ${start}-${end}/${file.size}`)
  const isEmpty = request.method === 'HEAD' || file.size === 0
  const body = isEmpty ? null : await read(dataDir, file.id, start, end)
  if (!isEmpty && !body) throw notFound()
  return new Response(body, { status: wanted ? 206 : 200, headers })
}

function dressOf({ content_type: type, path }: StoredFile): Record<string, string> {
  const sandbox = "default-src 'none'; img-src 'self'; media-src 'self'; style-src 'unsafe-inline'; sandbox"
  if (shownInPlace(type)) return { 'content-type': type, 'content-security-policy': sandbox }
  const name = path.slice(path.lastIndexOf('/') + 1).replace(/["\\]/g, '_')
  return {
    // SVG keeps its type, so that logos work in an <img>, where their scripts don't run.
    'content-type': type === 'image/svg+xml' ? type : 'application/octet-stream',
    'content-disposition': `attachment; filename="${name}"`,
    'content-security-policy': sandbox,
  }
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
