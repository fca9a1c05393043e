import { useQuery } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { useWorkspaceOf } from '#core/workspaces/useWorkspaceOf.ts'
import { oneDocument } from '../records/documents.ts'
import { documentText } from '../records/documentText.ts'
import { DocumentEditor, type RecordFrame } from './DocumentEditor.tsx'
import { PageSkeleton } from './PageSkeleton.tsx'

interface LoadedDocumentProps {
  id: string
  /** Shown where there is none that the reader may see. */
  missing: ReactNode
  record?: RecordFrame
}

/** Nothing can be written before the stored text is here: an empty editor would store its emptiness. */
export function LoadedDocument({ id, missing, record }: LoadedDocumentProps) {
  const { user } = useAuth()
  const document = useQuery(oneDocument(id))
  const text = useQuery({ ...documentText(id), enabled: Boolean(document.data) })
  const isHere = useWorkspaceOf(document.data?.workspace_id)
  if (document.data === null) return missing
  if (document.data && text.data && user && isHere) {
    return (
      <DocumentEditor
        document={document.data}
        text={text.data}
        userId={user.id}
        {...(record && { record })}
      />
    )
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
