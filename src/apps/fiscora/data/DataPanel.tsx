import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { sections } from '../frame/sections.ts'
import { ChoiceRow, NumberRow, SwitchRow } from '../settings/rows.tsx'
import { SettingsSave } from '../settings/SettingsSave.tsx'
import { useSettingsSubTab } from '../settings/settingsFragment.ts'
import { settingsPanels } from '../settings/settingsPanels.ts'
import { useSettingsObject } from '../settings/useSettingsObject.ts'
import {
  type DataSettings,
  dataMistake,
  importKinds,
  normalizeBackupDestination,
} from './dataSettings.ts'

const tabs = [
  { value: 'import' as const, label: 'Import' },
  { value: 'backup' as const, label: 'Backups' },
  { value: 'retention' as const, label: 'Retention' },
  { value: 'privacy' as const, label: 'Privacy' },
]
const frequencies: Record<string, string> = {
  daily: 'Every day',
  weekly: 'Every week',
  monthly: 'Every month',
}
const destinations = { s3: 'S3', gcs: 'Google Cloud Storage' }
const regions: Record<string, string> = {
  auto: 'Where the workspace is',
  eu: 'European Union',
  us: 'United States',
  uk: 'United Kingdom',
  me: 'Middle East',
  apac: 'Asia and Pacific',
}

export default function DataPanel() {
  const panel = useSettingsObject('data')
  const [tab, setTab] = useSettingsSubTab(
    'data',
    'import',
    tabs.map(({ value }) => value),
  )
  const { backup, retention, gdpr } = panel.values
  const change =
    <Group extends keyof DataSettings>(group: Group, values: DataSettings[Group]) =>
    (next: Partial<DataSettings[Group]>) =>
      panel.edit({ [group]: { ...values, ...next } } as Partial<DataSettings>)
  const changeBackup = change('backup', backup)
  const changeRetention = change('retention', retention)
  const changePrivacy = change('gdpr', gdpr)

  return (
    <>
      <Tabs label="Data" tabs={tabs} value={tab} onValueChange={setTab}>
        <TabPanel value="import">
          <Imports />
        </TabPanel>
        <TabPanel value="backup">
          <Notice className="mb-3">
            Noted here; no backup is made by these. These books are in the copies of the whole
            system, which whoever runs it makes.
          </Notice>
          <SettingList>
            <SwitchRow
              label="Back up these books"
              value={backup.enabled}
              onChange={(enabled) => changeBackup({ enabled })}
            />
            <ChoiceRow
              label="How often"
              value={backup.frequency}
              options={frequencies}
              onChange={(frequency) => changeBackup({ frequency })}
            />
            <NumberRow
              label="At"
              suffix="o’clock"
              value={backup.hour}
              onChange={(hour) => changeBackup({ hour })}
            />
            <ChoiceRow
              label="Where to"
              value={normalizeBackupDestination(backup.destination)}
              options={destinations}
              onChange={(destination) => changeBackup({ destination })}
            />
            <SwitchRow
              label="Encrypted"
              value={backup.encrypt}
              onChange={(encrypt) => changeBackup({ encrypt })}
            />
            <NumberRow
              label="Keep the latest"
              value={backup.retain_count}
              onChange={(retain_count) => changeBackup({ retain_count })}
            />
          </SettingList>
        </TabPanel>
        <TabPanel value="retention">
          <Notice className="mb-3">
            Noted here; nothing is deleted by these. Posted entries always stay.
          </Notice>
          <SettingList>
            <SwitchRow
              label="These periods hold"
              value={retention.enabled}
              onChange={(enabled) => changeRetention({ enabled })}
            />
            <NumberRow
              label="Documents"
              suffix="years"
              value={retention.documents_years}
              onChange={(documents_years) => changeRetention({ documents_years })}
            />
            <NumberRow
              label="Journals"
              suffix="years"
              value={retention.journals_years}
              onChange={(journals_years) => changeRetention({ journals_years })}
            />
            <NumberRow
              label="Attachments"
              suffix="years"
              value={retention.attachments_years}
              onChange={(attachments_years) => changeRetention({ attachments_years })}
            />
            <NumberRow
              label="Audit trail"
              suffix="days"
              value={retention.audit_log_days}
              onChange={(audit_log_days) => changeRetention({ audit_log_days })}
            />
            <SwitchRow
              label="Delete by itself afterwards"
              value={retention.auto_purge}
              onChange={(auto_purge) => changeRetention({ auto_purge })}
            />
          </SettingList>
        </TabPanel>
        <TabPanel value="privacy">
          <Notice className="mb-3">
            Noted here; requests of people about their data are answered by hand.
          </Notice>
          <SettingList>
            <ChoiceRow
              label="Region of the data"
              value={gdpr.data_region}
              options={regions}
              onChange={(data_region) => changePrivacy({ data_region })}
            />
            <SwitchRow
              label="People may export their data themselves"
              value={gdpr.allow_data_export_self_serve}
              onChange={(on) => changePrivacy({ allow_data_export_self_serve: on })}
            />
            <SwitchRow
              label="People may have their data deleted themselves"
              value={gdpr.allow_deletion_self_serve}
              onChange={(on) => changePrivacy({ allow_deletion_self_serve: on })}
            />
          </SettingList>
        </TabPanel>
      </Tabs>
      {tab !== 'import' && (
        <SettingsSave
          state={panel}
          onSave={() => panel.save({ success: 'Data settings saved', check: dataMistake })}
        />
      )}
    </>
  )
}

/** Each kind of record opens where it is brought in: a migration where there is one, else its section. */
function Imports() {
  const { setActiveSection, setSettingsPanel } = useCompanyContext()
  const migration = settingsPanels.find(({ key }) => key.startsWith('migration'))
  return (
    <SettingList>
      {importKinds.map(({ key, label, description, section }) => {
        const isThere = sections.some((each) => each.key === section)
        return (
          <div key={key} className="flex min-h-11 items-center gap-4">
            <div className="min-w-0 flex-1">
              <p className="font-medium">{label}</p>
              <p className="text-muted-foreground text-xs">{description}</p>
            </div>
            {migration || isThere ? (
              <Button
                variant="outline"
                size="sm"
                onClick={() =>
                  migration ? setSettingsPanel(migration.key) : setActiveSection(section)
                }
              >
                {migration ? 'Import' : 'Open'}
              </Button>
            ) : (
              <span className="text-muted-foreground text-xs">Not there yet</span>
            )}
          </div>
        )
      })}
    </SettingList>
  )
}
