/**
 * The entry shows nothing and hands over to the splash. A phone app's shell that knows no folders answers their
 * addresses with this page too; then it hands over to the page that was asked for.
 */
const { pathname, search, hash } = location
const isEntry = pathname === '/' || pathname.endsWith('.html')
location.replace(isEntry ? '/splash/' : `${pathname}index.html${search}${hash}`)

export {}
