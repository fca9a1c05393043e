import { useAuth } from '#core/session/AuthProvider.tsx'
import { Discussion } from '#core/talk/Discussion.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { useAgreementComments } from '../../records/comments.ts'
import type { TabProps } from './AgreementTabContent.tsx'
import { AnnotationList } from './annotations/AnnotationList.tsx'
import { SubTabs } from './SubTabs.tsx'

export function AgreementCommentsTab({ agreement: { id } }: Pick<TabProps, 'agreement'>) {
  return (
    <SubTabs
      tabs={[
        { slug: 'comments', label: 'Comments', view: () => <CommentsPanel documentId={id} /> },
        {
          slug: 'annotations',
          label: 'Annotations',
          view: () => <AnnotationList documentId={id} />,
        },
      ]}
    />
  )
}

/** The talk of the members who prepare an agreement. */
function CommentsPanel({ documentId }: { documentId: string }) {
  const { user } = useAuth()
  const { currentWorkspace } = useWorkspace()
  const list = useAgreementComments(documentId)
  return (
    <Discussion
      list={list}
      mayDelete={({ authorId }) =>
        authorId === user?.id || reaches(currentWorkspace?.role, 'admin')
      }
      hint="Start a discussion about this document"
      className="h-[max(25rem,calc(100dvh-15rem))]"
    />
  )
}
