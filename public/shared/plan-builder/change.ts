/** Why a request to change single exercises builds nothing: the AI doesn't see the present plan, and would replace it. */
export const ASKS_FOR_CHANGE =
  'זוהתה בקשה לשנות את התוכנית הקיימת, והיא נשארה כפי שהייתה. כאן נבנית רק תוכנית חדשה, ותרגיל בודד משנים בעורך התוכנית'
