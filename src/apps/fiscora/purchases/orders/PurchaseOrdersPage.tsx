import { DocumentPage } from '../../trade/DocumentPage.tsx'
import { PurchaseOrderEditor } from './PurchaseOrderEditor.tsx'
import { PurchaseOrderList } from './PurchaseOrderList.tsx'
import { PurchaseOrderView } from './PurchaseOrderView.tsx'

export default function PurchaseOrdersPage() {
  return (
    <DocumentPage
      kind="purchase_order"
      place="purchase-orders"
      list={(show) => <PurchaseOrderList onOpen={show} />}
      editor={(show, stored) => <PurchaseOrderEditor stored={stored} onClose={show} />}
      view={(order, show) => <PurchaseOrderView order={order} onClose={show} />}
    />
  )
}
