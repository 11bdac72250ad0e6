/** Files in a bucket. Public links need no question; private files are read through links that run out. */
import type { Answer, Connection } from './request.ts'

interface Upload {
  contentType?: string
  /** Without it a taken path is an error. */
  overwrite?: boolean
  /** How long it may take. */
  seconds?: number
}

/** A film over a phone's line. */
const TEN_MINUTES = 600

export class Bucket {
  constructor(
    private readonly connection: Connection,
    private readonly name: string,
  ) {}

  upload(path: string, file: Blob | ArrayBuffer | Uint8Array, options: Upload = {}) {
    const { contentType, overwrite, seconds = TEN_MINUTES } = options
    const type = contentType || (file instanceof Blob && file.type) || 'application/octet-stream'
    const address = `/storage/v1/files/${this.name}/${encodePath(path)}${overwrite ? '?overwrite' : ''}`
    return this.connection.ask<{ path: string }>(address, {
      body: file,
      headers: { 'content-type': type },
      seconds,
    })
  }

  publicLink(path: string): string {
    return `${this.connection.url}/storage/v1/public/${this.name}/${encodePath(path)}`
  }

  /** An address that opens the file for this many seconds, without any other right. */
  async signedLink(path: string, seconds: number): Promise<Answer<string>> {
    const body = { path, seconds }
    const answer = await this.connection.ask<{ url: string }>(`/storage/v1/sign/${this.name}`, { body })
    return answer.error ? answer : { data: this.connection.url + answer.data.url, error: null }
  }

  /** Server key only. */
  remove(paths: string[]) {
    return this.connection.ask<{ removed: number }>(`/storage/v1/remove/${this.name}`, { body: { paths } })
  }

  /** Server key only: everything under this folder. */
  removeFolder(folder: string) {
    return this.connection.ask<{ removed: number }>(`/storage/v1/remove/${this.name}`, { body: { folder } })
  }

  /** Server key only: everything that this person stored, wherever it lies. */
  removeOf(owner: string) {
    return this.connection.ask<{ removed: number }>(`/storage/v1/remove/${this.name}`, { body: { owner } })
  }
}

/**
 * Rows keep whole links to stored files, with the address of the site at the time of writing. It may have another one by now,
 * or several: a trial copy is opened as `localhost`, and from a phone by the machine's own address. Returns an answer's text
 * with all these links under `url`, where the page's content policy admits them.
 */
export const withLinksTo = (url: string, text: string): string =>
  text.replace(/\bhttps?:\/\/[^\s/"'\\]+(?=\/storage\/v1\/public\/)/g, () => url)

const encodePath = (path: string) => path.split('/').map(encodeURIComponent).join('/')
