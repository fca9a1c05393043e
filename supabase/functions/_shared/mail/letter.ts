import { escapeHtml } from '#lib/text.ts'
import type { Mail } from './mail.ts'

/** A sender's own look, in place of ours. */
export interface LetterLook {
  company: string
  logoUrl?: string
  /** As "#4f46e5". */
  color: string
  fontFamily: string
  /** Of buttons, in pixels. */
  radius: number
  hasBar: boolean
  footer?: string
}

interface Letter {
  to: string
  subject: string
  heading: string
  /** Plain text: names and other words of users are escaped here; their line breaks stay. */
  paragraphs: string[]
  button?: { label: string; link: string }
  /** Small print below the button. */
  note?: string
  /** Which app writes, at the head of the letter; the suite unless told otherwise. */
  from?: string
  /** Whose letter it is, for people outside: it stands in front, and the app at the foot. */
  company?: string
  look?: LetterLook
  /** English unless told otherwise. */
  language?: 'en' | 'ar'
}

/** The one look of all mail: a heading, a few lines, one button, and the same as plain text. */
export function letter({
  to,
  subject,
  heading,
  paragraphs,
  button,
  note,
  from = 'Orvane',
  company: writer,
  look,
  language = 'en',
}: Letter): Mail {
  const link = button && escapeHtml(button.link)
  const small = 'margin:0 0 8px;font-size:13px;line-height:20px;color:#6b7280'
  const color = look?.color ?? '#111827'
  const radius = look?.radius ?? 8
  const fonts = `${look ? `'${look.fontFamily.replace(/[^\w ]/g, '')}',` : ''}Inter,-apple-system,'Segoe UI',Roboto,Helvetica,Arial,sans-serif`
  const company = escapeHtml(look?.company ?? (writer || from))
  const foot = look?.footer ?? (writer && !look ? `Sent with ${from}` : undefined)
  const logo = look?.logoUrl
    ? `<img src="${escapeHtml(look.logoUrl)}" alt="${company}" height="32" style="display:block;height:32px;max-width:200px">`
    : company
  return {
    to,
    subject,
    text: [heading, ...paragraphs, button && `${button.label}:\n${button.link}`, note, foot]
      .filter(Boolean)
      .join('\n\n'),
    html: `<!doctype html>
<html lang="${language}" dir="${language === 'ar' ? 'rtl' : 'ltr'}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<meta name="color-scheme" content="light">
<title>${escapeHtml(subject)}</title>
</head>
<body style="margin:0;padding:32px 16px;background:#f4f5f7;font-family:${fonts}">
<table role="presentation" align="center" width="100%" cellspacing="0" cellpadding="0" style="max-width:480px;background:#ffffff;border:1px solid #e5e7eb;border-radius:12px${look?.hasBar ? `;border-top:4px solid ${color}` : ''}">
<tr><td style="padding:32px">
<div style="margin:0 0 24px;font-size:14px;font-weight:600;color:#111827">${logo}</div>
<h1 style="margin:0 0 12px;font-size:20px;line-height:28px;font-weight:600;color:#111827">${escapeHtml(heading)}</h1>
${paragraphs.map((line) => `<p style="margin:0 0 12px;font-size:15px;line-height:24px;color:#374151">${escapeHtml(line).replace(/\r?\n/g, '<br>')}</p>`).join('\n')}
${button ? `<p style="margin:24px 0"><a href="${link}" style="display:inline-block;padding:12px 20px;border-radius:${radius}px;background:${color};color:${textOn(color)};font-size:15px;font-weight:600;text-decoration:none">${escapeHtml(button.label)}</a></p>` : ''}
${note ? `<p style="${small}">${escapeHtml(note)}</p>` : ''}
${button ? `<p style="${small}">If the button doesn't work, copy this link into your browser:<br><a href="${link}" style="color:#6b7280;word-break:break-all">${link}</a></p>` : ''}
${foot ? `<p style="${small}">${escapeHtml(foot)}</p>` : ''}
</td></tr>
</table>
</body>
</html>
`,
  }
}

/** Black or white, whichever reads better on a colour. */
function textOn(color: string): string {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((i) => {
    const part = Number.parseInt(color.slice(i, i + 2), 16) / 255
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue > 0.179 ? '#111827' : '#ffffff'
}
