/**
 * Returns the text colour for a background: near-black on a bright one, otherwise white. White for anything but a hex
 * colour.
 */
export function inkOn(colour: string): 'dark' | 'white' {
  const short = colour.replace(/^#/, '')
  const digits = short.length === 3 ? short.replace(/./g, '$&$&') : short
  if (!/^[\da-f]{6}$/i.test(digits)) return 'white'
  const [red, green, blue] = [0, 2, 4].map((at) => Number.parseInt(digits.slice(at, at + 2), 16))
  return (0.299 * red! + 0.587 * green! + 0.114 * blue!) / 255 > 0.6 ? 'dark' : 'white'
}
