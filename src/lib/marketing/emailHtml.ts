/*
 * Turns the stored blocks of a campaign into one complete HTML document. readBlocks brings
 * whatever is stored into shape, renderBlock makes a fragment of each block, and the fragments are
 * joined inside a centred table before applyEmailClientQuirks bends the whole string. Stored text
 * is escaped on its way in, addresses pass through linkOf and the button colour through safeColor;
 * only an HTML block keeps its markup, less what withoutScripts takes out. Fields in double braces
 * stay in the result, to be filled in later.
 */
import { readList, readObject, readText } from '#lib/read.ts'
import { safeLink } from '#lib/richText/safeLink.ts'
import { escapeHtml } from '#lib/text.ts'
import { type EmailBlock, readBlocks } from './emailBlocks.ts'
import { applyEmailClientQuirks, previewDevices } from './emailPreview.ts'

interface EmailCampaign {
  subject?: string | null
  preheader?: string | null
  content?: unknown
}

/** A campaign as the HTML that readers get, bent as a mail program or dark mode would show it. */
export function renderEmailHtml(
  { subject, preheader, content }: EmailCampaign,
  device = 'desktop',
  client = '',
  isDark = false,
): string {
  // An unknown device gets the desktop width of 600.
  const width = (previewDevices[device] ?? previewDevices.desktop!).width
  const blocks = readBlocks(content)
  const body = blocks.length
    ? blocks.map((block) => renderBlock(block, device === 'mobile')).join('\n')
    : '<p style="color:#9ca3af;text-align:center;font-size:14px;padding:40px 0">No content blocks yet. Add content to your campaign to preview it here.</p>'
  // Shared by both outer tables. The role tells screen readers that they are layout, and
  // checkEmailAccessibility looks for it.
  const table = 'role="presentation" cellpadding="0" cellspacing="0"'
  // The hidden div stands first in the body because inboxes show the first text of a mail beside
  // its subject. The width is given twice, as some mail programs ignore max-width. <head> must
  // stay without attributes: the dark style is inserted by searching for exactly that tag.
  const html = `<!DOCTYPE html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeHtml(subject || 'Preview')}</title>
</head>
<body style="margin:0;padding:0;background:#f3f4f6;font-family:-apple-system,BlinkMacSystemFont,'Segoe UI',Roboto,sans-serif">
<div style="display:none;max-height:0;overflow:hidden">${escapeHtml(preheader ?? '')}</div>
<table ${table} width="100%" style="background:#f3f4f6"><tr><td align="center" style="padding:32px 16px">
<table ${table} width="${width}" style="max-width:${width}px;width:100%;background:#ffffff;border-radius:8px;overflow:hidden"><tr><td dir="auto" style="padding:32px 24px">
${body}
</td></tr></table>
</td></tr></table>
</body>
</html>`
  return applyEmailClientQuirks(html, client, isDark)
}

function renderBlock({ type, content }: EmailBlock, isSmall: boolean): string {
  // The fallback also replaces an empty text, and is escaped like any other.
  const text = (key: string, fallback = '') => escapeHtml(readText(content[key], '') || fallback)
  const paragraph = `font-size:${isSmall ? 14 : 16}px;line-height:1.6;color:#333`
  switch (type) {
    case 'header':
      return `<h1 style="font-size:${isSmall ? 22 : 28}px;font-weight:700;margin:0 0 16px;color:#1a1a2e">${text('text', 'Header')}</h1>`
    case 'text':
      // Line breaks are replaced after escaping; the other way round, the <br> would be shown as
      // text.
      return `<p style="${paragraph};margin:0 0 16px">${text('text').replace(/\r?\n/g, '<br>')}</p>`
    case 'image':
      return `<img src="${escapeHtml(linkOf(content.url) || emptyPicture)}" alt="${text('alt')}" style="max-width:100%;height:auto;display:block;margin-bottom:16px">`
    case 'button':
      return `<table role="presentation" cellpadding="0" cellspacing="0" style="margin-bottom:16px"><tr><td style="background:${safeColor(content.color)};border-radius:6px;padding:12px 24px"><a href="${escapeHtml(linkOf(content.url) || '#')}" style="color:#ffffff;text-decoration:none;font-weight:600;font-size:14px">${text('text', 'Click Here')}</a></td></tr></table>`
    case 'divider':
      return '<hr style="border:none;border-top:1px solid #e5e7eb;margin:24px 0">'
    case 'spacer':
      // Reads the leading digits, so 24 and '20px' both work. Zero, an empty text or a word gives
      // 24.
      return `<div style="height:${Number.parseInt(String(content.height), 10) || 24}px"></div>`
    case 'columns': {
      const columns = readList(content.columns).map((column) => readText(column, ''))
      // Without a list of columns, the text of the block fills a single cell.
      const cells = (columns.length ? columns : [readText(content.text, '')]).map(
        (column) =>
          `<td valign="top" style="${paragraph};padding-right:16px">${escapeHtml(column).replace(/\r?\n/g, '<br>')}</td>`,
      )
      return `<table role="presentation" cellpadding="0" cellspacing="0" width="100%" style="margin-bottom:16px"><tr>${cells.join('')}</tr></table>`
    }
    case 'social': {
      // An entry whose address linkOf turns down is left out. With none left, the text of the
      // block is shown instead.
      const links = Object.entries(readObject(content.links)).flatMap(([name, url]) => {
        const link = linkOf(url)
        return link
          ? `<a href="${escapeHtml(link)}" style="color:#6b7280">${escapeHtml(name.charAt(0).toUpperCase() + name.slice(1))}</a>`
          : []
      })
      return `<p style="text-align:center;font-size:14px;margin:0 0 16px;color:#6b7280">${links.join(' · ') || text('text')}</p>`
    }
    case 'html':
      // The stored HTML goes in unescaped, while the text that replaces an empty one is already
      // escaped.
      return withoutScripts(readText(content.html, '') || text('text'))
    case 'dynamic':
      // Leaves a field such as {{rule 7}} in place of the text. usualTexts builds its keys in the
      // same form, "rule 7", so both must change together.
      return `<p style="${paragraph};margin:0 0 16px">{{rule ${text('rule_id')}}}</p>`
    default:
      return `<div style="padding:12px;margin-bottom:16px;background:#f9fafb;border:1px dashed #d1d5db;font-size:13px;color:#6b7280">[${escapeHtml(type)} block]</div>`
  }
}

/** A web address, also one typed without https, or one that writes a mail; a name in double braces can stand for the whole of it. */
export function linkOf(value: unknown): string {
  // An empty result means that there is no usable address, and each caller has its own answer: a
  // grey picture, "#", or no link at all.
  const link = readText(value, '').trim()
  return link.startsWith('{{') ? link : (safeLink(link) ?? '')
}

/**
 * The colour is put into a style attribute without escaping, so the pattern must keep quotes and
 * semicolons out. It takes hex digits, a single word, or rgb() and rgba() with numbers; anything
 * else becomes the red that a new button starts with.
 */
const safeColor = (value: unknown): string => {
  const color = readText(value, '').trim()
  return /^(#[0-9a-f]{3,8}|[a-z]+|rgba?\([\d\s.,%]+\))$/i.test(color) ? color : '#e11d48'
}

/** Mail programs run none, and neither does the preview; those who forward the HTML elsewhere are spared them too. */
const withoutScripts = (html: string): string =>
  html
    .replace(/<(script|iframe|object|embed|form)\b[\s\S]*?(?:<\/\1\s*>|$)/gi, '')
    .replace(/\son\w+\s*=\s*("[^"]*"|'[^']*'|[^\s>]+)/gi, '')
    .replace(/(href|src)\s*=\s*(["']?)\s*(?:javascript|data|vbscript):[^"'\s>]*/gi, '$1=$2#')

/** Grey, 600 by 300 pixels, and asked of nobody. */
const emptyPicture =
  "data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' width='600' height='300'%3E%3Crect width='600' height='300' fill='%23e5e7eb'/%3E%3C/svg%3E"
