import { ChevronsUpDown } from 'lucide-react'
import { Avatar } from '#core/ui/Avatar.tsx'
import { DropdownMenu, MenuChoice } from '#core/ui/Menu.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { useEquity } from '../EquityProvider.tsx'
import { confirmLeave } from '../settings/unsavedChanges.ts'

/** Whose equity is on screen, and the way to another company or workspace. */
export function CompanySwitcher() {
  const { company, companies, selectCompany } = useEquity()
  const { currentWorkspace, workspaces, switchWorkspace } = useWorkspace()

  const leaveFor = (change: () => void) => async () => {
    if (await confirmLeave()) change()
  }

  return (
    <DropdownMenu
      className="w-64"
      trigger={
        <button
          type="button"
          className="flex h-11 w-full items-center gap-2.5 rounded-md px-2 text-left transition-colors hover:bg-accent data-popup-open:bg-accent"
        >
          <Avatar name={company.name} className="rounded-md" />
          <span className="flex min-w-0 flex-1 flex-col">
            <span className="truncate font-medium leading-4.5">{company.name}</span>
            <span className="truncate text-muted-foreground text-xs">{currentWorkspace?.name}</span>
          </span>
          <ChevronsUpDown aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        </button>
      }
    >
      <MenuChoice
        label="Companies"
        value={company.id}
        onValueChange={(id) => void leaveFor(() => selectCompany(id))()}
        options={companies.map(({ id, name }) => ({ value: id, label: name }))}
      />
      {workspaces.length > 1 && (
        <MenuChoice
          label="Workspaces"
          value={currentWorkspace?.id ?? ''}
          onValueChange={(id) => void leaveFor(() => switchWorkspace(id))()}
          options={workspaces.map(({ id, name }) => ({ value: id, label: name }))}
        />
      )}
    </DropdownMenu>
  )
}
