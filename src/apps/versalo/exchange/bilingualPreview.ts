/*
 * Builds a whole HTML page as one string, with its style inside, so printing it needs no other
 * file. Each segment becomes a table row of number, source and translation, in the order given.
 * Titles, language names and texts go through `escapeHtml` on their way into the markup.
 */
import { getLanguage } from '#lib/localisation/languages.ts'
import { escapeHtml } from '#lib/text.ts'
import type { Segment } from '../records/segments.ts'

interface PreviewInput {
  segments: readonly Pick<Segment, 'segment_number' | 'source_text' | 'target_text'>[]
  title: string
  subtitle?: string
  sourceLang: string
  targetLang: string
  isSourceRtl: boolean
  isTargetRtl: boolean
  translated: number
  total: number
}

/**
 * `pre-wrap` keeps the line breaks and runs of spaces that a text has.
 */
const style = `body{font:13px/1.5 system-ui,sans-serif;margin:40px;color:#111827}h1{font-size:16px;margin:0}
.meta{color:#6b7280;font-size:11px}table{width:100%;border-collapse:collapse;margin-top:16px}
th{text-align:left;text-transform:uppercase;font-size:11px;letter-spacing:.05em;border-bottom:2px solid #111827;padding:6px 8px}
td{padding:6px 8px;vertical-align:top}.text{border-bottom:1px solid #e5e7eb;white-space:pre-wrap;width:48%}
.number{color:#9ca3af;font-size:11px}.none{color:#d1d5db;font-style:italic}@media print{body{margin:20px}}`

/** Source and translation side by side, to print. */
export function buildBilingualPreviewHtml(input: PreviewInput): string {
  const { segments, title, subtitle, translated, total } = input
  // Undefined for an unknown code. The line under the title then shows the code itself, and the
  // table's head says 'Source' or 'Target'.
  const [source, target] = [
    getLanguage(input.sourceLang)?.name,
    getLanguage(input.targetLang)?.name,
  ]
  // Takes finished HTML, because the dash for a missing translation is markup itself. Plain text
  // has to be escaped by the caller.
  const cell = (text: string, isRtl: boolean) =>
    `<td class="text"${isRtl ? ' dir="rtl" style="text-align:right"' : ''}>${text}</td>`
  const rows = segments.map(
    ({ segment_number, source_text, target_text }) =>
      `<tr><td class="number">${segment_number}</td>${cell(escapeHtml(source_text), input.isSourceRtl)}${cell(target_text ? escapeHtml(target_text) : '<span class="none">—</span>', input.isTargetRtl)}</tr>`,
  )
  // Both numbers come from the caller and aren't counted from `segments`, so they needn't fit the
  // rows shown.
  const meta = [
    `${escapeHtml(source ?? input.sourceLang)} → ${escapeHtml(target ?? input.targetLang)}`,
    ...(subtitle ? [escapeHtml(subtitle)] : []),
    `${translated}/${total} translated`,
  ]
  return `<!DOCTYPE html>
<html lang="en">
<head>
<meta charset="UTF-8">
<title>${escapeHtml(title)} — Bilingual Preview</title>
<style>${style}</style>
</head>
<body>
<h1>${escapeHtml(title)}</h1>
<p class="meta">${meta.join(' · ')}</p>
<table>
<thead><tr><th>#</th><th>${escapeHtml(source ?? 'Source')}</th><th>${escapeHtml(target ?? 'Target')}</th></tr></thead>
<tbody>
${rows.join('\n')}
</tbody>
</table>
</body>
</html>`
}
