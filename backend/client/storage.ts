/** Uploads and links the files of a bucket. Public links need no request. Private files need links that expire. */
import type { Answer, Connection } from './request.ts'

interface Upload {
  contentType?: string
  /** Replaces an existing file. Otherwise an existing path is an error. */
  overwrite?: boolean
}

/** In seconds. Enough for a video over a phone's connection. */
const TEN_MINUTES = 600

export class Bucket {
  constructor(
    private readonly connection: Connection,
    private readonly name: string,
  ) {}

  upload(path: string, file: Blob | ArrayBuffer | Uint8Array, options: Upload = {}) {
    const { contentType, overwrite } = options
    const type = contentType || (file instanceof Blob && file.type) || 'application/octet-stream'
    const address = `/storage/v1/files/${this.name}/${encodePath(path)}${overwrite ? '?overwrite' : ''}`
    return this.connection.ask<{ path: string }>(address, {
      body: file,
      headers: { 'content-type': type },
      seconds: TEN_MINUTES,
    })
  }

  publicLink(path: string): string {
    return `${this.connection.url}/storage/v1/public/${this.name}/${encodePath(path)}`
  }

  /** Returns a link that opens the file for this many seconds, for anybody who has it. */
  async signedLink(path: string, seconds: number): Promise<Answer<string>> {
    const body = { path, seconds }
    const answer = await this.connection.ask<{ url: string }>(`/storage/v1/sign/${this.name}`, { body })
    return answer.error ? answer : { data: this.connection.url + answer.data.url, error: null }
  }
}

/**
 * Changes all links to stored files in a response so that they start with `url`. Rows contain full links, with the
 * site's address at the time of writing. The site may have moved since, or have several addresses: a trial copy is
 * `localhost` on its own machine, but not on a phone. The page's content policy allows only links under `url`.
 */
export const withLinksTo = (url: string, text: string): string =>
  text.replace(/\bhttps?:\/\/[^\s/"'\\]+(?=\/storage\/v1\/public\/)/g, () => url)

const encodePath = (path: string) => path.split('/').map(encodeURIComponent).join('/')
