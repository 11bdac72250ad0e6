/** The bar lets the top of the page through; further down it covers what runs under it. */
const TOP = 60

const bar = document.querySelector('.site-bar')!
const shade = () => bar.classList.toggle('dark', scrollY > TOP)
addEventListener('scroll', shade, { passive: true })
shade()
