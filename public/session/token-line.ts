/** Describes a sign-in token in one line: how it was signed, and its times compared with this device's clock. */

export function tokenLine(token: string | undefined, now: number): string {
  if (!token) return 'no-session'
  try {
    const [header, claims] = token.split('.').slice(0, 2).map(readPart)
    const times = `iat=${claims!.iat} now=${now} delta=${Number(claims!.iat) - now}s exp_in=${Number(claims!.exp) - now}s`
    return `alg=${header!.alg} kid=${String(header!.kid ?? '-').slice(0, 8)} ${times} role=${claims!.role ?? '-'}`
  } catch (failure) {
    return `diag:${String((failure as Error).message).slice(0, 60)}`
  }
}

const readPart = (part: string): Record<string, unknown> =>
  JSON.parse(atob(part.replaceAll('-', '+').replaceAll('_', '/')))
