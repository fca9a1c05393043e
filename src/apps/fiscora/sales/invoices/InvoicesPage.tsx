import { useQuery } from '@tanstack/react-query'
import { useFrame } from '#core/frame/useFrame.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useMay } from '../../access/CapabilityGate.tsx'
import { documentOf } from '../../trade/documents.ts'
import { InvoiceEditor } from './InvoiceEditor.tsx'
import { InvoiceList } from './InvoiceList.tsx'
import { InvoiceView } from './InvoiceView.tsx'

/** The list, or the invoice that the address names: an id, or "new" for one that is being written. */
export default function InvoicesPage() {
  const { detail, open } = useFrame()
  const canEdit = useMay('sales.edit')
  const isNew = detail === 'new'
  const query = useQuery(documentOf('invoice', isNew || !detail ? null : detail))
  const show = (id?: string) => open(id ? `invoices/${id}` : 'invoices')

  if (!detail) return <InvoiceList onOpen={show} />
  if (isNew) return <InvoiceEditor key="new" onClose={show} />
  return (
    <QueryView query={query} failure="The invoice could not be loaded.">
      {(found) =>
        !found ? (
          <InvoiceList onOpen={show} />
        ) : found.document.status === 'draft' && canEdit ? (
          <InvoiceEditor key={detail} stored={found} onClose={show} />
        ) : (
          <InvoiceView invoice={found} onClose={show} />
        )
      }
    </QueryView>
  )
}
