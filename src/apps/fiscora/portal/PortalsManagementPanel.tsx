import { useQuery } from '@tanstack/react-query'
import { QueryView } from '#core/ui/QueryView.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useSettingsSubTab } from '../settings/settingsFragment.ts'
import { AccessLog } from './AccessLog.tsx'
import { PortalPeople } from './PortalPeople.tsx'
import { PortalSettingsForm } from './PortalSettingsForm.tsx'
import { portalAccessOf, portalSettingsOf } from './portalAccess.ts'

const tabs = [
  { value: 'people' as const, label: 'People' },
  { value: 'settings' as const, label: 'Settings' },
  { value: 'log' as const, label: 'Access log' },
]

/** Who from outside may read their papers here, and how. */
export default function PortalsManagementPanel() {
  const { companyId } = useCompanyContext()
  const [tab, setTab] = useSettingsSubTab(
    'portals',
    'people',
    tabs.map(({ value }) => value),
  )
  const settings = useQuery(portalSettingsOf(companyId))
  const access = useQuery(portalAccessOf(companyId))
  if (!companyId) return null
  return (
    <Tabs label="Portals" tabs={tabs} value={tab} onValueChange={setTab}>
      <TabPanel value="people">
        <QueryView query={access} failure="Failed to load portal data">
          {(found) => <PortalPeople companyId={companyId} access={found} />}
        </QueryView>
      </TabPanel>
      <TabPanel value="settings">
        <QueryView query={settings} failure="Failed to load portal data">
          {(found) => <PortalSettingsForm key={companyId} stored={found} />}
        </QueryView>
      </TabPanel>
      <TabPanel value="log">
        <QueryView query={access} failure="Failed to load portal data">
          {({ log, identities }) => <AccessLog log={log} identities={identities} />}
        </QueryView>
      </TabPanel>
    </Tabs>
  )
}
