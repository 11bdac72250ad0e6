/**
 * The entry page shows nothing and leads on to the splash. The phone app's shell may answer every address with this
 * page. It then leads on to the page that was asked for.
 */
const { pathname, search, hash } = location
const isFrontPage = pathname === '/' || pathname.endsWith('.html')
location.replace(isFrontPage ? '/splash/' : `${pathname}index.html${search}${hash}`)

export {}
