import { useQuery } from '@tanstack/react-query'
import { FileQuestionMark } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { LoadFailure, QueryView } from '#core/ui/QueryView.tsx'
import { useWorkspaceOf } from '#core/workspaces/useWorkspaceOf.ts'
import { PageColumn } from './PageColumn.tsx'
import { PageEditor } from './PageEditor.tsx'
import { PageEditorSkeleton } from './PageEditorSkeleton.tsx'
import { pageText } from './pageText.ts'
import type { Page } from './pageTree.ts'
import { TrashedPage } from './TrashedPage.tsx'
import { useJotwell } from './useJotwell.ts'
import { unlistedPage } from './usePageTree.ts'

const loading = (
  <PageColumn>
    <PageEditorSkeleton />
  </PageColumn>
)

/** The page that the address names. */
export default function PageView() {
  const { detail: pageId } = useFrame()
  const { tree } = useJotwell()
  return (
    <QueryView query={tree.query} loading={loading} failure="The page could not be loaded.">
      {(pages) => {
        const page = pages.find(({ id }) => id === pageId)
        return page ? <LoadedPage key={pageId} page={page} /> : <UnlistedPage pageId={pageId} />
      }}
    </QueryView>
  )
}

/**
 * A row of a table goes on on a page that the tree doesn't list, and a colleague's link may lead into another
 * workspace than the one that was open last. Any other page isn't there.
 */
function UnlistedPage({ pageId }: { pageId: string | undefined }) {
  const { open } = useJotwell()
  const query = useQuery(unlistedPage(/^[\da-f-]{36}$/i.test(pageId ?? '') ? pageId : undefined))
  const isHere = useWorkspaceOf(query.data?.workspace_id)
  if (query.isLoading || !isHere) return loading
  if (query.data?.is_database_row) return <LoadedPage key={pageId} page={query.data} />
  if (query.data?.deleted_at) return <TrashedPage page={query.data} />
  return (
    <EmptyState
      icon={FileQuestionMark}
      title="This page isn’t here"
      description="It may be in the trash, private to someone else, or in another workspace."
      actionLabel="Go to Home"
      onAction={() => open('home')}
      className="m-auto"
    />
  )
}

function LoadedPage({ page }: { page: Page }) {
  const { user } = useAuth()
  const { data, error, refetch } = useQuery(pageText(page.id))
  if (data && user) return <PageEditor page={page} text={data} userId={user.id} />
  return error ? (
    <LoadFailure title="The page could not be loaded." error={error} onRetry={refetch} />
  ) : (
    loading
  )
}
