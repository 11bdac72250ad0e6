/** The mails that lead people into the site: one sentence that says what happened, one button, and small print. */
import { escapeHtml } from './escape-html.ts'

interface Letter {
  /** The first sentence, up to the site's name: "ביקשת להיכנס ל-". */
  happened: string
  siteUrl: string
  /** What comes next, in one sentence. */
  next: string
  button: string
  link: string
  smallPrint: string
}

export const letter = ({
  happened,
  siteUrl,
  next,
  button,
  link,
  smallPrint,
}: Letter): string => `<!doctype html>
<html lang="he" dir="rtl">
<body style="margin:0;padding:32px 16px;background:#f4f4f5;font-family:Arial,sans-serif;color:#18181b">
<div style="max-width:420px;margin:auto;padding:32px 24px;background:#fff;border-radius:16px;text-align:center">
<h1 style="margin:0 0 12px;font-size:22px">שלום 👋</h1>
<p style="margin:0 0 24px;font-size:16px;line-height:1.6">${escapeHtml(happened)}<bdi dir="ltr">${escapeHtml(siteUrl.replace(/^https?:\/\//, ''))}</bdi>.<br>${escapeHtml(next)}</p>
<a href="${escapeHtml(link)}" style="display:inline-block;padding:14px 32px;background:#ff6b00;color:#111;font-size:17px;font-weight:bold;text-decoration:none;border-radius:12px">${escapeHtml(button)}</a>
<p style="margin:24px 0 0;font-size:13px;line-height:1.6;color:#71717a">${escapeHtml(smallPrint)}</p>
</div>
</body>
</html>`
