/*
 * Stacks the parts of the automation settings in reading order, from ready-made recipes down to
 * the log of runs. It loads the stages for the workflow list; the log draws its own section,
 * because its Clear button depends on the runs it has fetched.
 */
import { useCrm } from '../../records/crm.ts'
import { SettingsSection } from '../SettingsSection.tsx'
import { ExecutionLog } from './ExecutionLog.tsx'
import { RecipeGallery } from './RecipeGallery.tsx'
import { SmartReminders } from './SmartReminders.tsx'
import { WorkflowList } from './WorkflowList.tsx'

export default function AutomationsTab() {
  const { stages } = useCrm()
  return (
    <>
      <SettingsSection
        title="Automation Recipes"
        description="Pre-built automation templates you can install with one click"
      >
        <RecipeGallery />
      </SettingsSection>
      <WorkflowList stages={stages} />
      <SettingsSection
        title="Smart Reminders"
        description="Automatic notifications for deal inactivity, upcoming close dates, and more"
      >
        <SmartReminders />
      </SettingsSection>
      <ExecutionLog />
    </>
  )
}
