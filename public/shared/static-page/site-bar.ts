/** Gives the site's top bar a dark background once the page is scrolled this far, in pixels. At the top it is clear. */
const TOP = 60

const bar = document.querySelector('.site-bar')!
const shade = () => bar.classList.toggle('dark', scrollY > TOP)
addEventListener('scroll', shade, { passive: true })
shade()
