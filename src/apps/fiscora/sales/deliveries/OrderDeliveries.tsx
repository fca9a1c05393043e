import { useQuery } from '@tanstack/react-query'
import { Link } from 'react-router'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { DocumentStatus } from '../../trade/DocumentStatus.tsx'
import type { DocumentLine } from '../../trade/documents.ts'
import { deliveryNotesOf } from './deliveryNotes.ts'

interface OrderDeliveriesProps {
  orderId: string
  lines: readonly DocumentLine<'sales_order'>[]
}

/** What of an order has left, and with which notes. */
export function OrderDeliveries({ orderId, lines }: OrderDeliveriesProps) {
  const { companyId } = useCompanyContext()
  const { day, figure } = useFinanceFormats()
  const { data: notes = [] } = useQuery(deliveryNotesOf(companyId, orderId))
  // What is packed counts as sent, before it has a note.
  if (notes.length === 0 && lines.every((line) => line.shipped_quantity === 0)) return null
  const waiting = lines.filter((line) => line.shipped_quantity < line.quantity)
  return (
    <section className="flex shrink-0 flex-col gap-2">
      <h3 className="font-semibold">Deliveries</h3>
      <ul hidden={notes.length === 0} className="divide-y rounded-lg border bg-card">
        {notes.map((note) => (
          <li key={note.id} className="flex h-10 items-center gap-4 px-3">
            <Link
              to={`/fiscora/delivery-notes/${note.id}`}
              className="w-28 text-primary hover:underline"
            >
              {note.note_number}
            </Link>
            <DocumentStatus status={note.status} />
            <span className="text-muted-foreground">{note.ship_date && day(note.ship_date)}</span>
            <span className="ml-auto text-muted-foreground">{note.invoice?.invoice_number}</span>
          </li>
        ))}
      </ul>
      {waiting.length > 0 && (
        <p className="text-muted-foreground">
          Still to deliver:{' '}
          {waiting
            .map((line) => `${figure(line.quantity - line.shipped_quantity)} × ${line.description}`)
            .join(', ')}
        </p>
      )}
    </section>
  )
}
