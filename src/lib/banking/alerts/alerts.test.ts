import { expect, it } from 'vitest'
import {
  type AlertFilters,
  buildFilterSummaryText,
  filterArchiveAlerts,
  noAlertFilters,
  resolveDatePreset,
  sanitizeAlertFilters,
} from './alertFilters.ts'
import { buildVerificationLogCsv, verifyAlertsCsv, writeAlertsCsv } from './alertsCsv.ts'
import {
  type ArchiveAlert,
  buildAlertTimeline,
  computeAlertSla,
  decideAlertTransition,
  formatDuration,
} from './archiveAlerts.ts'
import { describeBulkAcknowledge, planBulkAcknowledge } from './bulkAcknowledge.ts'

const alert = (more: Partial<ArchiveAlert> = {}): ArchiveAlert => ({
  ...{ id: 'a', report_id: 'r', status: 'open', severity: 'critical', message: 'PDF, changed' },
  ...{ created_at: '2024-03-15T08:00:00Z', acknowledged_at: null, resolved_at: null },
  ...{ resolution_note: null, auto_heal_attempts: 0, auto_heal_succeeded_at: null },
  ...{ escalated_at: null, escalated_to: null },
  ...more,
})
const now = new Date('2024-03-15T13:00:00Z')

it('measures how soon an alert was seen to', () => {
  const statuses = (more: Partial<ArchiveAlert>) => {
    const { acknowledge, resolve } = computeAlertSla(alert(more), undefined, now)
    return [acknowledge.status, resolve.status]
  }
  expect(statuses({ acknowledged_at: '2024-03-15T12:00:00Z' })).toEqual(['met', 'pending'])
  expect(statuses({})).toEqual(['breached', 'pending'])
  expect(statuses({ status: 'auto_healed' })).toEqual(['breached', 'n/a'])
  expect(statuses({ resolved_at: '2024-03-15T09:00:00Z' })).toEqual(['met', 'met'])
  const durations = [999, 59_600, 5_400_000, 172_800_000, null].map(formatDuration)
  expect(durations).toEqual(['999ms', '60s', '1.5h', '2.0d', '—'])
})

it('lets nobody acknowledge twice or touch what is resolved', () => {
  const reason = (status: string, action: 'acknowledge' | 'resolve', note?: string) => {
    const decision = decideAlertTransition({
      ...{ alert: { id: 'a', status }, actorId: 'u' },
      ...{ action, note },
    })
    return decision.ok ? decision.patch.status : decision.reason
  }
  expect(reason('acknowledged', 'acknowledge')).toBe('already_acknowledged')
  expect(reason('resolved', 'acknowledge')).toBe('already_resolved')
  expect(reason('open', 'resolve', ' x ')).toBe('resolution_note_required')
  expect(reason('auto_healed', 'acknowledge')).toBe('acknowledged')
})

it('tells what happened in its order, a batch with the others of it', () => {
  const row = (action: string, entity_id: string | null, changes: object) => ({
    ...{ created_at: '2024-03-15T09:00:00Z', user_id: 'u', entity_id, changes },
    action: `archive_alert.${action}`,
  })
  const events = buildAlertTimeline(
    alert({ escalated_at: '2024-03-15T08:00:00Z', escalated_to: ['ada@example.com', ''] }),
    [
      row('bulk_acknowledge', null, { alert_ids: ['a', 'b', 'c'], acknowledged_count: 3 }),
      row('force_heal', 'a', { previous_attempts: 2 }),
      row('resolve', 'another', {}),
      row('bulk_acknowledge', null, { alert_ids: ['b'] }),
    ],
  )
  expect(events.map(({ kind, detail }) => [kind, detail])).toEqual([
    ['created', undefined],
    ['escalated', 'Notified ada@example.com'],
    ['force_heal', 'Retry budget reset (was 2 attempts)'],
    ['bulk_acknowledged', 'Part of a batch of 3'],
  ])
})

it('filters by days, whichever way they were chosen', () => {
  expect(resolveDatePreset('last_month', now)).toEqual({
    ...{ fromDate: '2024-02-01', toDate: '2024-02-29' },
  })
  expect(resolveDatePreset('last7', now).fromDate).toBe('2024-03-09')
  const alerts = [alert(), alert({ id: 'b', created_at: '2024-02-10T00:00:00Z' })]
  const found = (filters: Partial<AlertFilters>) =>
    filterArchiveAlerts(alerts, { ...noAlertFilters, ...filters }, now).map(({ id }) => id)
  expect(found({ datePreset: 'last_month' })).toEqual(['b'])
  expect(found({ fromDate: '2024-03-20', toDate: '2024-03-10' })).toEqual(['a'])
  const stored = { status: 'bogus', search: 'x'.repeat(300), fromDate: '2024-3-1' }
  expect(sanitizeAlertFilters(stored)).toEqual({ ...noAlertFilters, search: 'x'.repeat(200) })
  expect(
    buildFilterSummaryText({
      ...{ companyName: ' ', filters: { ...noAlertFilters, datePreset: 'last30' } },
      ...{ totalRows: 1, filteredRows: 0, generatedAt: now },
    }).split('\n'),
  ).toEqual([
    'Fiscora Archive Alerts — (unknown company)',
    'Generated: 2024-03-15T13:00:00.000Z',
    'Showing 0 of 1 alert',
    'Filters (1): date=Last 30 days',
    'Window: Feb 15, 2024 – Mar 15, 2024',
  ])
})

it('says who of many is acknowledged', () => {
  const listed = [
    ...['a', 'b'].map((id) => ({ id, status: 'open' })),
    { id: 'c', status: 'acknowledged' },
  ]
  const plan = planBulkAcknowledge(['a', 'b', 'b', 'c', 'gone'], listed)
  expect(plan.toAcknowledge).toEqual(['a', 'b'])
  expect(describeBulkAcknowledge(plan)).toBe(
    '2 acknowledged · skipped: 1 acknowledged · 1 no longer visible',
  )
})

it('finds every change of an exported file, a forged digest included', async () => {
  const filters = { ...noAlertFilters, search: 'a\n\nb' }
  const seen = { ...alert(), acknowledged_by: 'Ann, auditor', resolved_by: null }
  const { text, digest } = await writeAlertsCsv([seen], {
    ...{ companyName: 'Harbor, "Pine"', filters },
    ...{ totalRows: 3, exportedRows: 1, generatedAt: now },
  })
  const outcome = async (file: string, known = true) =>
    (await verifyAlertsCsv(file, async () => known)).outcome
  expect(await outcome(text)).toBe('verified')
  expect(await outcome(`\uFEFF${text}`)).toBe('verified')
  expect(await outcome(text.replace('critical', 'warning'))).toBe('tampered')
  expect(await outcome(text, false)).toBe('tampered')
  expect(await outcome(text.replace(/Data SHA-256.*\r\n/, ''))).toBe('no_hash_present')
  expect(await outcome(text.replace(digest, digest.slice(1)))).toBe('malformed_hash')
  expect(await outcome(text.slice(0, text.indexOf('\r\n\r\n') + 4))).toBe('missing_data_block')

  const entry = { id: '1', fileName: '=x.csv', fileSize: 5, outcome: 'no_hash_present' }
  const log = buildVerificationLogCsv([{ ...entry, message: 'None', verifiedAt: 'now' }])
  expect(log.split('\r\n')[1]).toBe("now,no_hash_present,No hash,'=x.csv,5,,,n/a,None")
  expect(log.endsWith('\r\n')).toBe(true)
})
