import { useQuery } from '@tanstack/react-query'
import { Fragment, type ReactNode } from 'react'
import { Link } from 'react-router'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'

const papersOf = (entryId: string) =>
  tableQuery({
    key: ['fiscora-entry-papers', entryId],
    tables: [
      'ledgra_bank_transactions',
      'ledgra_invoice_payments',
      'ledgra_bill_payments',
      'ledgra_credit_uses',
    ],
    read: () => callDatabase('ledgra_entry_papers', { p_entry_id: entryId }),
  })

const mostShown = 6

interface EntryPapersProps {
  entryId: string
  /** The lines of the bank in place of the documents. */
  atBank?: boolean
  /** What the links stand in; nothing is shown without any. */
  children: (links: ReactNode) => ReactNode
}

/** The way from an entry to what it was posted for, or to what the bank tells of it. */
export function EntryPapers({ entryId, atBank = false, children }: EntryPapersProps) {
  const { data = [] } = useQuery(papersOf(entryId))
  const papers = data.filter(({ place }) => (place === 'transactions') === atBank)
  if (papers.length === 0) return null
  return children(
    <>
      {papers.slice(0, mostShown).map(({ place, id, number }, index) => (
        <Fragment key={id}>
          {index > 0 && ', '}
          <Link
            to={`/fiscora/${atBank ? `transactions?line=${id}` : `${place}/${id}`}`}
            className="text-primary hover:underline"
          >
            {number}
          </Link>
        </Fragment>
      ))}
      {papers.length > mostShown && ` and ${papers.length - mostShown} more`}
    </>,
  )
}
