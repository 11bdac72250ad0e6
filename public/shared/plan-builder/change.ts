/** Why a request to change single exercises builds nothing: the AI doesn't see the present plan, and would replace it. */
export const ASKS_FOR_CHANGE =
  'זוהתה בקשה לשנות את התוכנית הקיימת, וכאן נבנית רק תוכנית חדשה שלמה. תרגיל בודד משנים בעורך התוכנית. התוכנית הקיימת נשארה כפי שהייתה'
