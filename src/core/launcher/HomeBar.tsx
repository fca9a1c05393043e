import { AppBrandMark } from '#core/apps/AppBrandMark.tsx'
import { WindowTitleBar } from '#core/desktop/WindowTitleBar.tsx'
import { AccountMenu } from '#core/frame/AccountMenu.tsx'
import { IconDisplay } from '#core/icons/IconDisplay.tsx'
import { useBranding } from '#core/theme/SkinProvider.tsx'
import { WorkspaceSwitcher } from '#core/workspaces/WorkspaceSwitcher.tsx'

/** The suite under the name and logo that its look gives it. */
function SuiteMark() {
  const { appName, tagline, logo } = useBranding()
  if (!logo) {
    return (
      <AppBrandMark appId="orvane" label={appName}>
        {tagline}
      </AppBrandMark>
    )
  }
  return (
    <div className="flex min-w-0 items-center gap-2">
      <IconDisplay icon={logo} size="md" />
      <div className="min-w-0">
        <span className="block truncate font-semibold text-base">{appName}</span>
        {tagline && <span className="block text-muted-foreground text-xs">{tagline}</span>}
      </div>
    </div>
  )
}

/** Whose apps these are: the workspace and the account. */
export function HomeBar() {
  return (
    <WindowTitleBar className="gap-3">
      <SuiteMark />
      <WorkspaceSwitcher />
      <div className="mr-2 ml-auto">
        <AccountMenu />
      </div>
    </WindowTitleBar>
  )
}
