import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { NoticesMenu } from '#core/frame/notices/NoticesMenu.tsx'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { eventLabel } from '#lib/ledger/financeEvents.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'

const tables = ['ledgra_notices'] as const

const noticesOf = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-notices', companyId],
    tables: ['ledgra_notices'],
    enabled: companyId !== null,
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ledgra_notices')
          .select('id, event, text, place, created_at')
          .eq('company_id', companyId!)
          .order('created_at', { ascending: false })
          .order('id')
          .limit(20)
          .abortSignal(signal),
      ) ?? [],
  })

/** Where people go to see to it. */
const places: Record<string, string> = {
  invoice: 'invoices',
  bill: 'bills',
  approval: 'approvals',
  low_stock: 'stock',
  period: 'period-locks',
  report: 'reports/custom',
  tax: 'tax',
}
const urgent = ['invoice.overdue', 'invoice.unsent', 'bill.due', 'low_stock', 'tax.filing_due']

/** What happened in the company's books, for those who may see that part of them. */
export function FinanceNotices() {
  const { companyId, setActiveSection } = useCompanyContext()
  const query = useQuery(noticesOf(companyId))
  useLiveRows(tables, 'company_id', companyId)
  const [read, setRead] = useStoredValue(`fiscora-notices-read-${companyId}`, (stored) => ({
    until: readText(readObject(stored).until, ''),
    ids: readList(readObject(stored).ids).map(String),
  }))
  const rows = query.data ?? []
  return (
    <NoticesMenu
      notices={{
        ...query,
        data: query.data?.map(({ id, event, text, created_at }) => ({
          id,
          title: eventLabel(event),
          message: text,
          severity: urgent.includes(event) ? 'warning' : 'info',
          at: created_at,
          isRead: created_at <= read.until || read.ids.includes(id),
        })),
      }}
      onOpen={(id) => {
        const notice = rows.find((each) => each.id === id)
        const place = notice?.place ?? places[notice?.event.split('.')[0] ?? '']
        setRead({ ...read, ids: [id, ...read.ids].slice(0, 50) })
        if (place) setActiveSection(place)
        return place !== undefined
      }}
      onMarkAllRead={() => setRead({ until: rows[0]?.created_at ?? '', ids: [] })}
    />
  )
}
