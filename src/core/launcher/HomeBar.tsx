import { ChevronsUpDown, LogOut } from 'lucide-react'
import { AppBrandMark } from '#core/apps/AppBrandMark.tsx'
import { WindowTitleBar } from '#core/desktop/WindowTitleBar.tsx'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { DropdownMenu, MenuChoice, MenuGroup, MenuItem } from '#core/ui/Menu.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'

/** Whose apps these are: the workspace and the account. */
export function HomeBar() {
  const { user, profile, signOut } = useAuth()
  const { currentWorkspace, workspaces, switchWorkspace } = useWorkspace()
  const name = profile?.display_name || user?.email || ''
  return (
    <WindowTitleBar className="gap-3">
      <AppBrandMark appId="orvane" label="Orvane" />
      {workspaces.length > 1 && (
        <DropdownMenu
          trigger={
            <Button variant="ghost" className="text-muted-foreground">
              <span className="max-w-60 truncate">{currentWorkspace?.name}</span>
              <ChevronsUpDown aria-hidden />
            </Button>
          }
        >
          <MenuChoice
            label="Workspace"
            value={currentWorkspace?.id ?? ''}
            options={workspaces.map(({ id, name }) => ({ value: id, label: name }))}
            onValueChange={switchWorkspace}
          />
        </DropdownMenu>
      )}
      <DropdownMenu
        align="end"
        trigger={
          <Button
            variant="ghost"
            size="icon"
            aria-label={`Account: ${name}`}
            className="mr-2 ml-auto"
          >
            <Avatar name={name} src={profile?.avatar_url} />
          </Button>
        }
      >
        <MenuGroup label={user?.email ?? name}>
          <MenuItem icon={LogOut} onClick={() => void signOut()}>
            Sign out
          </MenuItem>
        </MenuGroup>
      </DropdownMenu>
    </WindowTitleBar>
  )
}
