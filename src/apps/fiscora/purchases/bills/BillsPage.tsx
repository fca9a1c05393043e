import { DocumentPage } from '../../trade/DocumentPage.tsx'
import { BillEditor } from './BillEditor.tsx'
import { BillList } from './BillList.tsx'
import { BillView } from './BillView.tsx'

export default function BillsPage() {
  return (
    <DocumentPage
      kind="bill"
      place="bills"
      list={(show) => <BillList onOpen={show} />}
      editor={(show, stored) => <BillEditor stored={stored} onClose={show} />}
      view={(bill, show) => <BillView bill={bill} onClose={show} />}
    />
  )
}
