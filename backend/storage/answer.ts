/**
 * Serves a stored file, whole or the range that a video player requests.
 *
 * Strangers can upload to the open buckets, and pages keep their sessions in the storage of the same origin. So only
 * types that a browser can't execute are displayed. Everything else is downloaded, with a content type that no page
 * accepts as a script or stylesheet.
 */
import { partToSend } from '../ranges.ts'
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
  const headers = new Headers({
    ...dressOf(file),
    'cache-control': `${caching}, max-age=3600`,
    'x-content-type-options': 'nosniff',
  })
  const part = partToSend(request, headers, `"${file.id}"`, file.size)
  if (!('start' in part)) return new Response(null, { status: part.status, headers })
  const isEmpty = request.method === 'HEAD' || file.size === 0
  const body = isEmpty ? null : await read(dataDir, file.id, part.start, part.end)
  if (!isEmpty && !body) throw notFound()
  return new Response(body, { status: part.status, headers })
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
