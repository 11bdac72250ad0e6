/** The footer of the marketing pages for new coaches, as HTML: contact details and legal pages. See `site-head.ts`. */
export default `
<footer class="site-foot">
  <nav aria-label="יצירת קשר">
    <a href="{{socialPage}}">עקבו אחרינו</a>
    <a href="tel:+{{supportPhone}}">טלפון</a>
    <a href="https://wa.me/{{supportPhone}}">וואטסאפ</a>
    <a href="mailto:{{contactMail}}">מייל</a>
  </nav>
  <nav aria-label="מידע">
    <a href="/privacy/">מדיניות פרטיות</a>
    <a href="/terms/">תנאי שימוש</a>
    <a href="{{supportPage}}">תמיכה</a>
    <a class="shop" href="{{shopPage}}" rel="nofollow" tabindex="-1" aria-hidden="true">·</a>
  </nav>
</footer>
<a class="site-chat" href="https://wa.me/{{supportPhone}}" title="צור קשר בוואצאפ" aria-label="צור קשר בוואצאפ">
  <svg class="icon-line" viewBox="0 0 24 24" aria-hidden="true"><path d="M21 11.5a8.5 8.5 0 0 1-12.4 7.5L3 21l2-5.6A8.5 8.5 0 1 1 21 11.5Z"/></svg>
</a>`
