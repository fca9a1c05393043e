import { AppBrandMark } from '#core/apps/AppBrandMark.tsx'
import { WindowTitleBar } from '#core/desktop/WindowTitleBar.tsx'
import { AccountMenu } from '#core/frame/AccountMenu.tsx'
import { WorkspaceSwitcher } from '#core/workspaces/WorkspaceSwitcher.tsx'

/** Whose apps these are: the workspace and the account. */
export function HomeBar() {
  return (
    <WindowTitleBar className="gap-3">
      <AppBrandMark appId="orvane" label="Orvane" />
      <WorkspaceSwitcher />
      <div className="mr-2 ml-auto">
        <AccountMenu />
      </div>
    </WindowTitleBar>
  )
}
