import { NavItem } from '#core/frame/NavItem.tsx'
import { PanelLayout } from '#core/frame/PanelLayout.tsx'
import { ProfileSettings } from '#core/session/ProfileSettings.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import type { AccountPanelKey } from '../navigation/accountPanels.ts'
import { AccountNotificationsPanel } from './AccountNotificationsPanel.tsx'
import { AccountPanel } from './AccountPanel.tsx'
import { accountSections } from './accountSections.ts'
import type { NamedCompany } from './companyNames.ts'
import { InvitationsPanel } from './InvitationsPanel.tsx'
import { MyFilesPanel } from './MyFilesPanel.tsx'
import type { OpenInCompany } from './useCompanyNotices.ts'
import { useInvitations } from './useInvitations.ts'

interface AccountAreaProps {
  panel: AccountPanelKey
  onPanelChange: (panel: AccountPanelKey) => void
  companies: readonly NamedCompany[]
  onNavigateTab: OpenInCompany
}

/** What belongs to the signed-in person and not to one company. */
export function AccountArea({ panel, onPanelChange, companies, onNavigateTab }: AccountAreaProps) {
  const { invitations } = useInvitations()
  return (
    <PanelLayout
      label="Your account"
      nav={(close) => (
        <nav aria-label="Account sections">
          <h2 className="px-2 pb-1.5 font-medium text-muted-foreground text-xs">Your account</h2>
          {accountSections.map(({ key, label, icon }) => (
            <NavItem
              key={key}
              icon={icon}
              isCurrent={key === panel}
              onClick={() => {
                close()
                onPanelChange(key)
              }}
              badge={
                key === 'invitations' &&
                invitations.length > 0 && <Badge tone="primary">{invitations.length}</Badge>
              }
            >
              {label}
            </NavItem>
          ))}
        </nav>
      )}
    >
      {panel === 'profile' && (
        <AccountPanel title="Profile" description="How colleagues see you, in every workspace.">
          <ProfileSettings />
        </AccountPanel>
      )}
      {panel === 'files' && <MyFilesPanel companies={companies} />}
      {panel === 'invitations' && <InvitationsPanel />}
      {panel === 'notifications' && (
        <AccountNotificationsPanel companies={companies} onNavigate={onNavigateTab} />
      )}
    </PanelLayout>
  )
}
