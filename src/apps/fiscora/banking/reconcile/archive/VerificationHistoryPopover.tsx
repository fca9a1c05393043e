import { useQuery } from '@tanstack/react-query'
import { History } from 'lucide-react'
import { useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Popover } from '#core/ui/Popover.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { VerificationStatusBadge } from './badges.tsx'

const history = (reportId: string, enabled: boolean) =>
  tableQuery({
    key: ['fiscora-recon-verif-history', reportId],
    tables: ['ledgra_reconciliation_archive_verifications'],
    enabled,
    read: async () =>
      dataOf(
        await supabase
          .from('ledgra_reconciliation_archive_verifications')
          .select(
            'id, ran_at, source, overall_status, seal_ok, statement_ok, pdf_present, pdf_ok, pdf_error, xlsx_present, xlsx_ok, xlsx_error',
          )
          .eq('report_id', reportId)
          .order('ran_at', { ascending: false })
          .order('id')
          .limit(20),
      ) ?? [],
  })

const mark = (present: boolean, ok: boolean) => (present ? (ok ? '✓' : '✗') : '—')

/** The latest checks of a report's archive. */
export function VerificationHistoryPopover({ reportId }: { reportId: string }) {
  const [open, setOpen] = useState(false)
  const { moment: writeMoment } = useNotation()
  const { data, isFetching, isLoading, error, refetch } = useQuery(history(reportId, open))
  return (
    <Popover
      open={open}
      onOpenChange={(next) => {
        setOpen(next)
        if (next && data) void refetch()
      }}
      align="end"
      className="w-80"
      title={
        <span className="flex items-center gap-2">
          Verification history {isFetching && <Spinner className="size-3.5" />}
        </span>
      }
      trigger={<IconButton icon={History} label="Verification history" />}
    >
      {isLoading ? (
        <p className="text-muted-foreground">Loading…</p>
      ) : error ? (
        <p className="text-destructive">{error.message}</p>
      ) : !data?.length ? (
        <p className="text-muted-foreground">
          No verifications recorded yet. Run "Verify" on this report to start the audit trail.
        </p>
      ) : (
        <ul className="-mx-3 flex max-h-72 flex-col divide-y overflow-y-auto">
          {data.map((row) => {
            const failure = !row.seal_ok
              ? 'The signed lines or figures were changed'
              : row.statement_ok === false
                ? 'The bank’s statement was changed'
                : row.pdf_present && !row.pdf_ok
                  ? (row.pdf_error ?? 'PDF hash mismatch')
                  : row.xlsx_present && !row.xlsx_ok
                    ? (row.xlsx_error ?? 'XLSX hash mismatch')
                    : undefined
            return (
              <li key={row.id} className="flex flex-col gap-0.5 px-3 py-2 text-xs">
                <span className="flex items-center justify-between gap-2">
                  <VerificationStatusBadge status={row.overall_status} />
                  <time dateTime={row.ran_at} title={writeMoment(row.ran_at)}>
                    {timeAgo(row.ran_at, new Date())}
                  </time>
                </span>
                <span className="text-muted-foreground">
                  source: {row.source} · PDF {mark(row.pdf_present, row.pdf_ok)} · XLSX{' '}
                  {mark(row.xlsx_present, row.xlsx_ok)}
                </span>
                {failure && <span className="text-destructive">{failure}</span>}
              </li>
            )
          })}
        </ul>
      )}
    </Popover>
  )
}
