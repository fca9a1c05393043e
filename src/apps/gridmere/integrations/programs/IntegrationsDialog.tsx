import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import type { SheetDialogProps } from '../../workbook/sheetParts.ts'
import { ApiGuide } from './ApiGuide.tsx'
import { ApiKeys } from './ApiKeys.tsx'
import { Webhooks } from './Webhooks.tsx'

/** How other systems read and write the tab, and hear of its changes. */
export default function IntegrationsDialog({ onClose }: SheetDialogProps) {
  const { currentWorkspace } = useWorkspace()
  const isAdmin = reaches(currentWorkspace?.role, 'admin')
  const forAdmins = (
    <Notice>Only admins of the workspace see and make them: they open its tables to others.</Notice>
  )
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title="Connect other systems"
      size="lg"
      className="h-[min(44rem,90dvh)]"
    >
      <DialogBody>
        <Tabs
          label="Connect other systems"
          className="flex-1"
          tabs={[
            { value: 'keys', label: 'API keys' },
            { value: 'webhooks', label: 'Webhooks' },
            { value: 'guide', label: 'Documentation' },
          ]}
        >
          <TabPanel value="keys">{isAdmin ? <ApiKeys /> : forAdmins}</TabPanel>
          <TabPanel value="webhooks">{isAdmin ? <Webhooks /> : forAdmins}</TabPanel>
          <TabPanel value="guide">
            <ApiGuide />
          </TabPanel>
        </Tabs>
      </DialogBody>
      <DialogFooter>
        <DialogClose>Done</DialogClose>
      </DialogFooter>
    </Dialog>
  )
}
