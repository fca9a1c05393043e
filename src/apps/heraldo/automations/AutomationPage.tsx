import { useQuery } from '@tanstack/react-query'
import { Workflow } from 'lucide-react'
import { OwnTitle } from '#core/frame/OwnTitle.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import { AutomationEditor } from './AutomationEditor.tsx'
import { automationStatus } from './automationStatus.ts'
import { automationOf, isDrip } from './automations.ts'

/** One automation or series of mails, by the id in the address. */
export default function AutomationPage() {
  const { detail, open } = useFrame()
  const { canEdit } = useMarketing()
  const query = useQuery(automationOf(detail))
  return (
    <QueryView
      query={query}
      isEmpty={(automation) => automation === null}
      failure="This automation could not be loaded."
      empty={
        <EmptyState
          icon={Workflow}
          title="This automation no longer exists"
          actionLabel="All automations"
          onAction={() => open('automations')}
        />
      }
    >
      {(automation) =>
        automation && (
          <>
            <OwnTitle>
              {automation.name}
              <StatusBadge
                tone={automationStatus(automation.status).tone}
                className="ml-3 font-normal text-xs"
              >
                {automationStatus(automation.status).label}
              </StatusBadge>
              {isDrip(automation) && (
                <span className="ml-3 font-normal text-muted-foreground text-xs">
                  Drip sequence
                </span>
              )}
            </OwnTitle>
            <AutomationEditor key={automation.id} automation={automation} canEdit={canEdit} />
          </>
        )
      }
    </QueryView>
  )
}
