/** Days counted from today, so that the example never grows old before it is filled. */
export function calendarDay(offset: number): string {
  const day = new Date(Date.now() + offset * 86_400_000)
  return new Intl.DateTimeFormat('en-CA', { timeZone: 'Asia/Jerusalem' }).format(day)
}
