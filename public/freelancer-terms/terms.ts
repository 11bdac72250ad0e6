/** Renders the terms of all plans in one document. The chosen tab decides whose first clause and version are shown. */
import {
  DEFAULT_SELF_SERVE_PLAN,
  SELF_SERVE_PLANS,
  selfServeTerms,
  selfServeTermsVersion,
} from '../../domain/self-serve.ts'

/**
 * Title and text go into the markup as they are, so they must be valid HTML.
 */
const clause = ({ title, text }: { title: string; text: string }): string =>
  `<section><h2>${title}</h2><p>${text}</p></section>`

/**
 * The value is the key that `tabs.ts` looks for in the address. The default plan is checked here,
 * so one is chosen even without a link or a script.
 */
const tab = ({ key, label }: (typeof SELF_SERVE_PLANS)[number]): string =>
  `<label class="chip"><input type="radio" name="plan" id="${key}" value="${key}"${key === DEFAULT_SELF_SERVE_PLAN ? ' checked' : ''}> ${label}</label>`

/**
 * Writes one version per plan, marked by the class `of-` and its key.
 */
const ofPlan = (make: (key: string) => string): string =>
  SELF_SERVE_PLANS.map(({ key }) => `<div class="of-${key}">${make(key)}</div>`).join('')

/**
 * Only the first clause is written per plan. The others come from the default plan, so a plan that
 * differed in a later clause would need `ofPlan` there too.
 */
export default `
<header class="row wrap">
  <b class="mark">ZORVANE</b>
</header>
<h1>תקנון המסלול העצמאי</h1>
<p class="quiet not-printed">לכל מסלול תקנון משלו. הם זהים, חוץ מסעיף 1.</p>
<fieldset class="chips not-printed"><legend class="unseen">מסלול</legend>${SELF_SERVE_PLANS.map(tab).join('')}</fieldset>
<article class="card terms">
  ${ofPlan((key) => clause(selfServeTerms(key)[0]!))}
  ${selfServeTerms(DEFAULT_SELF_SERVE_PLAN).slice(1).map(clause).join('\n  ')}
  <footer class="quiet">גרסת נוסח: ${ofPlan((key) => `<bdi dir="ltr">${selfServeTermsVersion(key)}</bdi>`)}</footer>
</article>
<footer>
  <a href="/join/">חזרה לדף ההצטרפות</a>
  <a href="{{homePage}}">לאתר</a>
</footer>`
