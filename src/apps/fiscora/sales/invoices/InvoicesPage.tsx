import { DocumentPage } from '../../trade/DocumentPage.tsx'
import { InvoiceEditor } from './InvoiceEditor.tsx'
import { InvoiceList } from './InvoiceList.tsx'
import { InvoiceView } from './InvoiceView.tsx'

export default function InvoicesPage() {
  return (
    <DocumentPage
      kind="invoice"
      place="invoices"
      list={(show) => <InvoiceList onOpen={show} />}
      editor={(show, stored) => <InvoiceEditor stored={stored} onClose={show} />}
      view={(invoice, show) => <InvoiceView invoice={invoice} onClose={show} />}
    />
  )
}
