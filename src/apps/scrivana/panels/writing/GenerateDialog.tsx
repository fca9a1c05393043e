import type { OverlayProps } from '../../frame/panels.ts'
import { useDocumentHandlers } from '../../records/useDocumentHandlers.ts'
import { GenerateDocumentDialog } from './GenerateDocumentDialog.tsx'

export default function GenerateDialog(props: OverlayProps) {
  const { handleAIGenerated } = useDocumentHandlers()
  return <GenerateDocumentDialog {...props} onGenerated={handleAIGenerated} />
}
