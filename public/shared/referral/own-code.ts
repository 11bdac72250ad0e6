/** The referral code with which a user invites others. It is created when first needed, and never changes. */
import type { Answer } from '../../../backend/client/client.ts'

const MOST_TRIES = 5

interface CodeStore {
  read(): PromiseLike<Answer<{ referral_code: string | null } | null>>
  /** Must store the code only if there is none yet: another tab may have stored one first. */
  write(code: string): PromiseLike<Answer<unknown>>
  make(): string
}

/** Returns the user's code. Tries several new ones, as each may belong to someone else, and returns null if all fail. */
export async function ownCode({ read, write, make }: CodeStore): Promise<Answer<string | null>> {
  for (let attempt = 0; attempt <= MOST_TRIES; attempt++) {
    const { data, error } = await read()
    if (error) return { data: null, error }
    if (data?.referral_code) return { data: data.referral_code, error: null }
    if (attempt < MOST_TRIES) await write(make())
  }
  return { data: null, error: null }
}
