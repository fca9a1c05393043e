import { type LucideIcon, Plus } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { type QueryState, QueryView } from '#core/ui/QueryView.tsx'
import { useProject } from '../project/projectTasks.ts'

interface PlanViewProps<Plan> {
  /** "sprint" or "milestone" */
  noun: string
  icon: LucideIcon
  /** What they are good for, while there is none. */
  purpose: string
  query: QueryState<readonly Plan[]>
  onCreate: () => void
  children: () => ReactNode
}

/** The sprints or the milestones of a project, below the button that makes another one. */
export function PlanView<Plan>({
  noun,
  icon,
  purpose,
  query,
  onCreate,
  children,
}: PlanViewProps<Plan>) {
  const { canEdit } = useProject()
  return (
    <div className="mx-auto flex w-full max-w-4xl flex-col gap-4">
      {canEdit && (
        <Button size="sm" className="self-end" onClick={onCreate}>
          <Plus aria-hidden /> Create {noun}
        </Button>
      )}
      <QueryView
        query={query}
        failure={`The ${noun}s could not be loaded.`}
        empty={
          <EmptyState
            icon={icon}
            title={`No ${noun}s yet`}
            description={purpose}
            actionLabel={canEdit ? `Create ${noun}` : undefined}
            onAction={onCreate}
          />
        }
      >
        {children}
      </QueryView>
    </div>
  )
}
