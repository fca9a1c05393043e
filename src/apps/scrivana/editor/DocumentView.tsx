import { useQuery } from '@tanstack/react-query'
import { FileQuestionMark } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { useWorkspaceOf } from '#core/workspaces/useWorkspaceOf.ts'
import { oneDocument } from '../records/documents.ts'
import { documentText } from '../records/documentText.ts'
import { DocumentEditor } from './DocumentEditor.tsx'
import { PageSkeleton } from './PageSkeleton.tsx'

/** The document that the address names. */
export default function DocumentView() {
  const { detail: id, open } = useFrame()
  if (/^[\da-f-]{36}$/i.test(id)) return <LoadedDocument key={id} id={id} />
  return <MissingDocument onLeave={() => open('documents')} />
}

/** Nothing can be written before the stored text is here: an empty editor would store its emptiness. */
function LoadedDocument({ id }: { id: string }) {
  const { open } = useFrame()
  const { user } = useAuth()
  const document = useQuery(oneDocument(id))
  const text = useQuery({ ...documentText(id), enabled: Boolean(document.data) })
  const isHere = useWorkspaceOf(document.data?.workspace_id)
  if (document.data === null) return <MissingDocument onLeave={() => open('documents')} />
  if (document.data && text.data && user && isHere) {
    return <DocumentEditor document={document.data} text={text.data} userId={user.id} />
  }
  const error = document.error ?? text.error
  if (!error) return <PageSkeleton />
  return (
    <LoadFailure
      title="Failed to load document"
      error={error}
      onRetry={() => (document.error ? document.refetch() : text.refetch())}
    />
  )
}

const MissingDocument = ({ onLeave }: { onLeave: () => void }) => (
  <EmptyState
    icon={FileQuestionMark}
    title="This document isn’t here"
    description="It may have been deleted, or it belongs to another workspace."
    actionLabel="Go to Documents"
    onAction={onLeave}
    className="m-auto"
  />
)
