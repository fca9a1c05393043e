import { suiteApps } from '#core/apps/suiteApps.ts'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import { plural } from '#lib/text.ts'
import { bankFeeds } from '../banking/feeds/bankFeeds.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { ChoiceRow, SwitchRow } from '../settings/rows.tsx'
import { SettingsSave } from '../settings/SettingsSave.tsx'
import { useSettingsSubTab } from '../settings/settingsFragment.ts'
import { useSettingsObject } from '../settings/useSettingsObject.ts'
import { ApiKeys } from './ApiKeys.tsx'
import { FeedStatusBadge } from './FeedStatusBadge.tsx'
import { gatewayDocuments, readStorage, storageBackends } from './integrations.ts'

const tabs = [
  { value: 'connections' as const, label: 'Connections' },
  { value: 'keys' as const, label: 'API keys' },
]

export default function IntegrationsPanel() {
  const [tab, setTab] = useSettingsSubTab(
    'integrations',
    'connections',
    tabs.map(({ value }) => value),
  )
  return (
    <Tabs label="Integrations" tabs={tabs} value={tab} onValueChange={setTab}>
      <TabPanel value="connections">
        <Connections />
      </TabPanel>
      <TabPanel value="keys">
        <ApiKeys />
      </TabPanel>
    </Tabs>
  )
}

/** The settings name apps that this product, or this version of it, doesn't have. */
const isThere = ({ id }: { id: string }) => suiteApps().some((app) => app.id === id)

function Connections() {
  const panel = useSettingsObject('integrations')
  const { values, edit } = panel
  const { open } = useFrame()
  const { companyId } = useCompanyContext()
  const feeds = bankFeeds.useList(companyId).rows
  const changeGateway = (id: string, change: Partial<(typeof values.gateways)[number]>) =>
    edit({
      gateways: values.gateways.map((each) => (each.id === id ? { ...each, ...change } : each)),
    })

  return (
    <>
      <Notice>
        Banks are connected under Bank Accounts. Payment services, the suite’s other apps and
        storage are choices for connections to come: so far none of them sends or fetches anything.
      </Notice>
      <SettingList title="Bank feeds">
        <div className="flex min-h-8 items-center justify-between gap-4">
          <span>
            {feeds.length > 0
              ? `${plural(feeds.length, 'bank')} connected. Their lines come by themselves.`
              : 'Have banks send their lines by themselves, without a file.'}
          </span>
          <Button variant="outline" size="sm" onClick={() => open('bank-accounts/feeds')}>
            {feeds.length > 0 ? 'Show feeds' : 'Connect a bank'}
          </Button>
        </div>
        {values.bank_feeds.map(({ id, name, status }) => (
          <div key={id} className="flex min-h-8 items-center justify-between">
            <span className="font-medium">{name}</span>
            <FeedStatusBadge status={status} />
          </div>
        ))}
      </SettingList>
      <SettingList title="Payment services">
        {values.gateways.map(({ id, name, enabled, default_for }) => (
          <div key={id} className="flex min-h-8 items-center gap-4">
            <Switch
              aria-label={name}
              checked={enabled}
              onCheckedChange={(on) => changeGateway(id, { enabled: on })}
            />
            <span className="min-w-0 flex-1 font-medium">{name}</span>
            {enabled &&
              Object.entries(gatewayDocuments).map(([kind, label]) => (
                <Checkbox
                  key={kind}
                  label={label}
                  checked={default_for.includes(kind)}
                  onCheckedChange={(on) =>
                    changeGateway(id, {
                      default_for: on
                        ? [...default_for, kind]
                        : default_for.filter((each) => each !== kind),
                    })
                  }
                />
              ))}
          </div>
        ))}
      </SettingList>
      {values.cross_apps.some(isThere) && (
        <SettingList title="The suite’s other apps">
          {values.cross_apps.filter(isThere).map(({ id, label, enabled }) => (
            <SwitchRow
              key={id}
              label={label}
              value={enabled}
              onChange={(on) =>
                edit({
                  cross_apps: values.cross_apps.map((each) =>
                    each.id === id ? { ...each, enabled: on } : each,
                  ),
                })
              }
            />
          ))}
        </SettingList>
      )}
      <SettingList title="Files">
        <ChoiceRow
          label="Storage"
          help="Files stay where the workspace keeps them."
          value={readStorage(values.storage_backend)}
          options={storageBackends}
          onChange={(storage_backend) => edit({ storage_backend })}
        />
      </SettingList>
      <SettingsSave state={panel} onSave={() => panel.save({ success: 'Integrations saved' })} />
    </>
  )
}
