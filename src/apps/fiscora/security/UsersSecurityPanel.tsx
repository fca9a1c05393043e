import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import { useSettingsSubTab } from '../settings/settingsFragment.ts'
import { AccessRules } from './AccessRules.tsx'
import { AuditExport } from './AuditExport.tsx'
import { People } from './People.tsx'
import { Roles } from './Roles.tsx'

const tabs = [
  { value: 'people' as const, label: 'People' },
  { value: 'roles' as const, label: 'Roles' },
  { value: 'access' as const, label: 'Access' },
  { value: 'audit' as const, label: 'Audit' },
]

export default function UsersSecurityPanel() {
  const [tab, setTab] = useSettingsSubTab(
    'users-security',
    'people',
    tabs.map(({ value }) => value),
  )
  return (
    <Tabs label="Users and security" tabs={tabs} value={tab} onValueChange={setTab}>
      <TabPanel value="people">
        <People />
      </TabPanel>
      <TabPanel value="roles">
        <Roles />
      </TabPanel>
      <TabPanel value="access">
        <AccessRules />
      </TabPanel>
      <TabPanel value="audit">
        <AuditExport />
      </TabPanel>
    </Tabs>
  )
}
