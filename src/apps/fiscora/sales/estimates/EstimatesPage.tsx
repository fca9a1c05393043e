import { DocumentPage } from '../../trade/DocumentPage.tsx'
import { EstimateEditor } from './EstimateEditor.tsx'
import { EstimateList } from './EstimateList.tsx'
import { EstimateView } from './EstimateView.tsx'

export default function EstimatesPage() {
  return (
    <DocumentPage
      kind="estimate"
      place="estimates"
      list={(show) => <EstimateList onOpen={show} />}
      editor={(show, stored) => <EstimateEditor stored={stored} onClose={show} />}
      view={(estimate, show) => <EstimateView estimate={estimate} onClose={show} />}
    />
  )
}
