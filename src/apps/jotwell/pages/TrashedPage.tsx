import { Trash2 } from 'lucide-react'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import type { Page } from './pageTree.ts'
import { restorePage } from './restorePage.ts'
import { useJotwell } from './useJotwell.ts'

/** In place of a page that somebody put into the trash, perhaps while it was open here. */
export function TrashedPage({ page }: { page: Page }) {
  const { canEdit, open } = useJotwell()
  const colleagues = useColleagues()
  const by = colleagues.find(({ userId }) => userId === page.deleted_by)?.name ?? 'Somebody'
  return (
    <EmptyState
      icon={Trash2}
      title={`“${page.title}” is in the trash`}
      description={`${by} put it there ${timeAgo(page.deleted_at!, new Date())}.`}
      {...(canEdit && { actionLabel: 'Restore', onAction: () => restorePage(page) })}
      secondaryAction={{ label: 'Go to Home', onClick: () => open('home') }}
      className="m-auto"
    />
  )
}
