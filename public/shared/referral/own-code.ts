/** The code by which a person brings others. Made when it is first needed, and never changed. */
import type { Answer } from '../../../backend/client/client.ts'

const MOST_TRIES = 5

interface Place {
  read(): PromiseLike<Answer<{ referral_code: string | null } | null>>
  /** Only where there is none yet: another tab may have been quicker. */
  write(code: string): PromiseLike<Answer<unknown>>
  make(): string
}

/** Null when none could be made: somebody else may hold what was drawn, so it is drawn again. */
export async function ownCode({ read, write, make }: Place): Promise<Answer<string | null>> {
  for (let attempt = 0; attempt <= MOST_TRIES; attempt++) {
    const { data, error } = await read()
    if (error) return { data: null, error }
    if (data?.referral_code) return { data: data.referral_code, error: null }
    if (attempt < MOST_TRIES) await write(make())
  }
  return { data: null, error: null }
}
