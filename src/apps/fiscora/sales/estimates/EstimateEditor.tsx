import { useFrame } from '#core/frame/useFrame.ts'
import { validateEstimate } from '#lib/trade/validateDocument.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { DocumentEditor } from '../../trade/DocumentEditor.tsx'
import type { ShowDocument } from '../../trade/DocumentPage.tsx'
import type { WholeDocument } from '../../trade/documents.ts'
import { usePaper } from '../../trade/papers/usePaper.tsx'
import { estimateCommands } from './estimateCommands.ts'
import { usualDays } from './estimates.ts'

interface EstimateEditorProps {
  stored?: WholeDocument<'estimate'>
  onClose: ShowDocument
}

export function EstimateEditor({ stored, onClose }: EstimateEditorProps) {
  const confirm = useConfirm()
  const { open } = useFrame()
  const { paperCommand, paperDialog } = usePaper('estimate')
  const estimate = stored?.document
  const removal = estimate && estimateCommands(estimate, { canEdit: true, confirm, open })[0]
  return (
    <>
      <DocumentEditor
        kind="estimate"
        side="sales"
        title={estimate?.estimate_number ?? 'New estimate'}
        stored={stored}
        second={{ column: 'expiry_date', label: 'Valid until', days: usualDays }}
        validate={validateEstimate}
        finish={{ label: 'Mark as sent', status: 'sent' }}
        commands={
          estimate && removal
            ? [
                removal,
                { ...paperCommand(estimate.id, estimate.estimate_number), needsSaved: true },
              ]
            : []
        }
        onClose={(saved) => onClose(saved?.status === 'sent' ? saved.id : undefined)}
      />
      {paperDialog}
    </>
  )
}
