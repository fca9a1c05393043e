/*
 * Renders QA issues as CSV text or as an HTML page that carries its own styles. Both builders
 * index the segments by id, then write one row for each issue in the order given. An issue whose
 * segment isn't in the list keeps its row, with the segment's cells left blank. Messages and
 * segment texts pass through `quoted` on their way into the CSV and through `escapeXml` on their
 * way into the HTML.
 */
import { disarm } from '#lib/csv.ts'
import { escapeXml } from '#lib/localisation/xml.ts'
import type { Segment } from '../records/segments.ts'
import type { QaIssue } from './runQaChecks.ts'

type Reported = Pick<Segment, 'id' | 'segment_number' | 'source_text' | 'target_text' | 'status'>
/**
 * `autoFixable` is left out because neither report reads it, so callers may pass issues that lack
 * it.
 */
type Issues = readonly Omit<QaIssue, 'autoFixable'>[]

/** A spreadsheet would run what an outside translator wrote as a formula. */
const quoted = (text: string) => `"${disarm(text).replaceAll('"', '""')}"`

export function buildQaReportCsv(issues: Issues, segments: readonly Reported[]): string {
  const byId = new Map(segments.map((segment) => [segment.id, segment]))
  const rows = issues.map(({ segmentId, severity, checkId, message }) => {
    const segment = byId.get(segmentId)
    // The order of these cells must match the header line below. `join()` without an argument puts
    // commas between them.
    return [
      segment?.segment_number ?? '',
      severity,
      checkId,
      quoted(message),
      quoted(segment?.source_text ?? ''),
      quoted(segment?.target_text ?? ''),
      segment?.status ?? '',
    ].join()
  })
  // With no issues the result is the header line alone.
  return ['Segment #,Severity,Check,Message,Source,Target,Status', ...rows].join('\n')
}

/**
 * Only two severities have a colour of their own; "info" and anything unknown fall back to the
 * grey in `colorOf`.
 */
const colors: Partial<Record<string, string>> = { error: '#ef4444', warning: '#f59e0b' }
const colorOf = (severity: string) => colors[severity] ?? '#6b7280'

export const severityCounts = (issues: readonly Pick<QaIssue, 'severity'>[]) => {
  const count = (severity: string) => issues.filter((issue) => issue.severity === severity).length
  return { errors: count('error'), warnings: count('warning'), infos: count('info') }
}

/**
 * The `.text` rule only hides the end of a long source or target on screen; the markup still holds
 * the whole text.
 */
const style = `body{font:14px/1.5 system-ui,sans-serif;margin:32px;color:#111827}h1{font-size:20px;margin:0}.meta{color:#6b7280}
.tiles{display:flex;gap:12px;margin:16px 0}.tile{border:1px solid #e5e7eb;border-radius:8px;padding:8px 20px;text-align:center}
.tile b{display:block;font-size:24px}table{width:100%;border-collapse:collapse}th{text-align:left;border-bottom:2px solid #111827}
th,td{padding:6px 8px}td{border-bottom:1px solid #e5e7eb}.number{text-align:center}.check{color:#06b6d4}
.dot{display:inline-block;width:8px;height:8px;border-radius:50%;margin-right:6px}
.text{max-width:200px;overflow:hidden;text-overflow:ellipsis;white-space:nowrap}`

export function buildQaReportHtml(
  issues: Issues,
  segments: readonly Reported[],
  source: string,
  target: string,
  fileName: string,
): string {
  const byId = new Map(segments.map((segment) => [segment.id, segment]))
  const { errors, warnings, infos } = severityCounts(issues)
  const tile = (count: number, label: string, color: string) =>
    `<div class="tile"><b style="color:${color}">${count}</b>${label}</div>`
  const rows = issues.map(({ segmentId, severity, checkId, message }) => {
    const segment = byId.get(segmentId)
    return `<tr><td class="number">${segment?.segment_number ?? ''}</td><td><span class="dot" style="background:${colorOf(severity)}"></span>${severity}</td><td class="check">${escapeXml(checkId)}</td><td>${escapeXml(message)}</td><td class="text">${escapeXml(segment?.source_text ?? '')}</td><td class="text">${escapeXml(segment?.target_text ?? '')}</td></tr>`
  })
  // Escaped once here, because the same string goes into both `<title>` and `<h1>`. The segment
  // count under it is that of the list passed in, not of the segments with issues.
  const title = `QA Report — ${escapeXml(fileName)}`
  return `<!DOCTYPE html>
<html lang="en">
<head>
<meta charset="UTF-8">
<title>${title}</title>
<style>${style}</style>
</head>
<body>
<h1>${title}</h1>
<p class="meta">${escapeXml(source.toUpperCase())} → ${escapeXml(target.toUpperCase())} · ${segments.length} segments · Generated ${new Date().toLocaleDateString()}</p>
<div class="tiles">${tile(errors, 'Errors', colorOf('error'))}${tile(warnings, 'Warnings', colorOf('warning'))}${tile(infos, 'Info', colorOf('info'))}${tile(issues.length, 'Total Issues', colorOf('info'))}</div>
<table>
<thead><tr><th>#</th><th>Severity</th><th>Check</th><th>Message</th><th>Source</th><th>Target</th></tr></thead>
<tbody>
${rows.join('\n')}
</tbody>
</table>
</body>
</html>`
}
