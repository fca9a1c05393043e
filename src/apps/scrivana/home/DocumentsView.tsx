import { useQuery } from '@tanstack/react-query'
import { FileText } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { EverywhereOverlays } from '../frame/DocumentOverlays.tsx'
import { documentList, titleOf } from '../records/documents.ts'
import { useDocumentHandlers } from '../records/useDocumentHandlers.ts'

export default function DocumentsView() {
  const { currentWorkspace } = useWorkspace()
  const { open } = useFrame()
  const { handleCreateDoc } = useDocumentHandlers()
  const query = useQuery(documentList(currentWorkspace?.id))
  return (
    <>
      <Button className="w-fit" onClick={() => handleCreateDoc()}>
        New Document
      </Button>
      <QueryView query={query} failure="The documents could not be loaded.">
        {(documents) =>
          documents.length === 0 ? (
            <EmptyState icon={FileText} title="No documents yet" />
          ) : (
            documents.map((document) => (
              <Button key={document.id} variant="ghost" onClick={() => open(document.id)}>
                {titleOf(document)}
              </Button>
            ))
          )
        }
      </QueryView>
      <EverywhereOverlays />
    </>
  )
}
