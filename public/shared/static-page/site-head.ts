/**
 * The top bar of the marketing pages for new coaches, as HTML. The build writes it into the pages. The server fills in
 * settings such as `{{homePage}}`, and removes links whose setting is empty.
 */

type Link = readonly [label: string, address: string]

const home: readonly Link[] = [
  ['הישגים', '{{homePage}}#achievements'],
  ['תוצאות', '{{homePage}}#results'],
  ['מה מקבלים', '{{homePage}}#features'],
  ['מסלולים', '{{homePage}}#pricing'],
  ['תקנון', '/coaching-terms/'],
]
const forTrainees: readonly Link[] = [
  ['מנוי למתאמן', '/join/'],
  ['שאלון קליטה', '{{intakePage}}'],
  ['ZORVANE APP', '{{webinarPage}}'],
]
const recipes: Link = ['ספר מתכונים', '{{homePage}}']

const links = (all: readonly Link[]): string =>
  all.map(([label, address]) => `<a href="${address}">${label}</a>`).join('')

const mark =
  '<span class="logo">QL<img src="/icons/icon-192.png" vite-ignore width="40" height="40" alt=""></span>'
const account = '<a class="button" href="/login/">אזור אישי</a>'
/** Leads to the prices, or directly to sign-up if no page with prices is set. */
const begin = `
  <a class="button main either" href="{{homePage}}#pricing">התחל עכשיו</a><a class="button main either" href="/coach-signup/">התחל עכשיו</a>`

export default `
<header class="site-bar">
  <a class="either" href="{{homePage}}" aria-label="Zorvane">${mark}</a><span class="either">${mark}</span>
  <nav class="wide" aria-label="ניווט">${links([...home, ...forTrainees, recipes])}</nav>
  <p class="wide">${account}${begin}</p>
  <details>
    <summary aria-label="פתח תפריט"></summary>
    <nav aria-label="ניווט">${links([...home, recipes, ...forTrainees])}${account}${begin}</nav>
  </details>
</header>`
