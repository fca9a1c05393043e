/*
 * Lists a practice's invoices with a search field, a status filter and a button that loads more.
 * Status and row limit go into the query, while the search text is matched here against the rows
 * that came back. A click opens the invoice in the accounting app, or the matter's hours when
 * samples are shown. Without books, a practice that is not on samples sees `MissingBooks` instead.
 */
import { ReceiptText } from 'lucide-react'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { matchesSearch } from '#lib/text.ts'
import { MissingBooks } from '../billing/MissingBooks.tsx'
import { PracticeMark } from '../parts/PracticeMark.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { useBooks } from '../records/hours.ts'
import { useInvoices } from '../records/invoices.ts'
import { invoiceStatuses } from './invoiceStatuses.ts'
import { JurivaInvoiceCard } from './JurivaInvoiceCard.tsx'

/** As many as the database gives. */
const most = 1000

/** What was billed for matters, and how much of it was paid. */
export default function JurivaInvoices() {
  const { scopeId, isSample } = useJuriva()
  const { open } = useFrame()
  const navigate = useNavigate()
  const [search, setSearch] = useState('')
  // An empty string stands for all statuses, matching the "All" option.
  const [status, setStatus] = useState('')
  // Each press of "Show more" multiplies the limit by four: 60, 240, 960. Once it is no longer
  // below `most`, the button goes away.
  const [atMost, setAtMost] = useState(60)
  // `null` means there are no books, `undefined` that the answer is not there yet; only the first
  // leads to `MissingBooks`.
  const books = useBooks(scopeId)
  // Whoever searches looks for one of any age.
  const query = useInvoices(scopeId, { status, atMost: search.trim() ? most : atMost })
  // Looks at number, client and matter; a missing client counts as empty text. While nothing is
  // loaded the result stays `undefined`, so `QueryView` is not told of an empty list too early.
  const shown = query.data?.filter(({ invoice_number, client, matter }) =>
    matchesSearch(search, [invoice_number, client ?? '', matter]),
  )
  // Has to stay below the hooks, since React needs the same hooks to run on every render.
  if (!isSample && books.data === null) return <MissingBooks />
  // The button at the end compares the limit with the rows loaded, not with those shown: 60 rows
  // at a limit of 60 suggest there are more, 45 mean the end was reached. It is hidden during a
  // search, which already asks for `most` rows.
  return (
    <>
      <PracticeMark />
      <Toolbar>
        <SearchField label="Search invoices" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Status"
          className="w-36"
          value={status}
          onValueChange={setStatus}
          options={[
            { value: '', label: 'All' },
            ...Object.entries(invoiceStatuses).map(([value, { label }]) => ({ value, label })),
          ]}
        />
      </Toolbar>
      <QueryView
        query={{ ...query, data: shown }}
        failure="The invoices could not be loaded."
        empty={
          <EmptyState
            icon={ReceiptText}
            title={search || status ? 'No invoices like these' : 'No invoices yet'}
            description="Bill the hours of a matter from its file."
            actionLabel="Hours"
            onAction={() => open('billing')}
          />
        }
      >
        {(invoices) => (
          <ul className="flex flex-col gap-2">
            {invoices.map((invoice) => (
              <li key={invoice.id}>
                <JurivaInvoiceCard
                  invoice={invoice}
                  onSelect={({ id, matter_id }) =>
                    isSample
                      ? open(`matter-detail/${matter_id}/hours`)
                      : navigate(`/fiscora/invoices/${id}`)
                  }
                />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      {(query.data?.length ?? 0) >= atMost && atMost < most && !search.trim() && (
        <Button
          variant="outline"
          size="sm"
          className="shrink-0 self-center"
          onClick={() => setAtMost((held) => held * 4)}
        >
          Show more
        </Button>
      )}
    </>
  )
}
