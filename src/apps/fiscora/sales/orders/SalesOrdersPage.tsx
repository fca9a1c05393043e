import { DocumentPage } from '../../trade/DocumentPage.tsx'
import { SalesOrderEditor } from './SalesOrderEditor.tsx'
import { SalesOrderList } from './SalesOrderList.tsx'
import { SalesOrderView } from './SalesOrderView.tsx'

export default function SalesOrdersPage() {
  return (
    <DocumentPage
      kind="sales_order"
      place="sales-orders"
      list={(show) => <SalesOrderList onOpen={show} />}
      editor={(show, stored) => <SalesOrderEditor stored={stored} onClose={show} />}
      view={(order, show) => <SalesOrderView order={order} onClose={show} />}
    />
  )
}
