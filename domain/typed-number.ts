/** A number as people type it: "72,5" is seventy-two and a half. Nothing readable is null, which is not 0. */
export function typedNumber(text: string | number | null | undefined): number | null {
  const plain = String(text ?? '')
    .trim()
    .replace(',', '.')
  if (!plain) return null
  const number = Number(plain)
  return Number.isFinite(number) ? number : null
}
