/*
 * Shows one automation, or one drip sequence, with its name and status as the title and the editor
 * beneath. OneRecord hands the record to the function inside it, so nothing here runs without one.
 * The editor is keyed by the automation's id: moving to another automation mounts a fresh editor
 * instead of carrying the old one's state along.
 */
import { Workflow } from 'lucide-react'
import { OwnTitle } from '#core/frame/OwnTitle.tsx'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { OneRecord } from '../parts/OneRecord.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import { AutomationEditor } from './AutomationEditor.tsx'
import { automationStatus } from './automationStatus.ts'
import { isDrip } from './automations.ts'

/** One automation or series of mails, by the id in the address. */
export default function AutomationPage() {
  const { canEdit } = useMarketing()
  return (
    <OneRecord table="heraldo_automations" icon={Workflow} noun="automation" list="automations">
      {(automation) => (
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
              <span className="ml-3 font-normal text-muted-foreground text-xs">Drip sequence</span>
            )}
          </OwnTitle>
          <AutomationEditor key={automation.id} automation={automation} canEdit={canEdit} />
        </>
      )}
    </OneRecord>
  )
}
