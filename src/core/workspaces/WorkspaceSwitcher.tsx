import { ChevronsUpDown } from 'lucide-react'
import type { ReactElement } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { DropdownMenu, MenuChoice } from '#core/ui/Menu.tsx'
import { tellApart } from './tellApart.ts'
import { useWorkspace } from './WorkspaceProvider.tsx'

interface WorkspaceSwitcherProps {
  className?: string
  /** Asked first; false stays. What is open may belong to the workspace that is left. */
  onLeave?: () => Promise<boolean>
}

/** Whose records are shown, for people who work in several workspaces. */
export function WorkspaceSwitcher({
  className,
  onLeave,
}: WorkspaceSwitcherProps): ReactElement | null {
  const { currentWorkspace, workspaces, switchWorkspace } = useWorkspace()
  if (workspaces.length < 2) return null
  const names = tellApart(workspaces)
  return (
    <DropdownMenu
      trigger={
        <Button variant="ghost" className={cn('min-w-0 text-muted-foreground', className)}>
          <span className="max-w-60 truncate">{names.get(currentWorkspace?.id ?? '')}</span>
          <ChevronsUpDown aria-hidden />
        </Button>
      }
    >
      <MenuChoice
        label="Workspace"
        value={currentWorkspace?.id ?? ''}
        options={workspaces.map(({ id }) => ({ value: id, label: names.get(id) }))}
        onValueChange={async (id) => {
          if (id !== currentWorkspace?.id && (!onLeave || (await onLeave()))) switchWorkspace(id)
        }}
      />
    </DropdownMenu>
  )
}
