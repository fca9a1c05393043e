import { Button } from '#core/ui/Button.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import { isEmail } from '#lib/email.ts'
import { isTold, webhookEvents } from '#lib/ledger/financeEvents.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { EntryList } from '../settings/EntryList.tsx'
import { newEntryId } from '../settings/newEntryId.ts'
import { SettingsSave } from '../settings/SettingsSave.tsx'
import { useSettingsSubTab } from '../settings/settingsFragment.ts'
import { useSettingsObject } from '../settings/useSettingsObject.ts'
import { Webhooks } from './Webhooks.tsx'

const tabs = [
  { value: 'rules' as const, label: 'Rules' },
  { value: 'webhooks' as const, label: 'Webhooks' },
  { value: 'approvals' as const, label: 'Approvals' },
  { value: 'alerts' as const, label: 'Alerts' },
  { value: 'schedules' as const, label: 'Schedules' },
]
const ruleEvents = Object.fromEntries(
  Object.entries(webhookEvents).map(([event, label]) => [
    event,
    isTold(event) ? label : `${label} (not reported yet)`,
  ]),
)
const figures = { bank_balance: 'Bank balance below', overdue: 'Overdue invoices above' }
const reports = { profit_loss: 'Profit and loss', balance_sheet: 'Balance sheet', ageing: 'Ageing' }
const frequencies = { weekly: 'Every week', monthly: 'Every month', quarterly: 'Every quarter' }

export default function AutomationPanel() {
  const panel = useSettingsObject('automation')
  const [tab, setTab] = useSettingsSubTab(
    'automation',
    'rules',
    tabs.map(({ value }) => value),
  )
  const { values, edit } = panel
  const { setActiveSection } = useCompanyContext()
  return (
    <>
      <Tabs label="Automation" tabs={tabs} value={tab} onValueChange={setTab}>
        <TabPanel value="rules">
          <EntryList
            entries={values.rules}
            onChange={(rules) => edit({ rules })}
            blank={() => ({ id: newEntryId(), enabled: true, event: 'period.closing', email: '' })}
            addLabel="Add rule"
            hint="A rule writes to someone as soon as something happens in the books."
            fields={[
              { key: 'enabled', label: 'On', kind: 'switch' },
              { key: 'event', label: 'When', kind: 'choice', options: ruleEvents },
              { key: 'email', label: 'Write to', kind: 'text', placeholder: 'name@example.com' },
            ]}
          />
        </TabPanel>
        <TabPanel value="webhooks">
          <Webhooks />
        </TabPanel>
        <TabPanel value="approvals">
          <p className="text-muted-foreground">
            Who approves which bills, orders and expenses is kept with the documents that wait.
          </p>
          <Button
            variant="outline"
            className="mt-3"
            onClick={() => setActiveSection('approvals/rules')}
          >
            Open the approval rules
          </Button>
        </TabPanel>
        <TabPanel value="alerts">
          <EntryList
            entries={values.alerts}
            onChange={(alerts) => edit({ alerts })}
            blank={() => ({ id: newEntryId(), about: 'bank_balance', limit: 0, email: '' })}
            addLabel="Add alert"
            hint="Who hears of it when a figure passes a limit. Only people who may see the reports do."
            fields={[
              { key: 'about', label: 'Figure', kind: 'choice', options: figures },
              { key: 'limit', label: 'Limit', kind: 'number' },
              { key: 'email', label: 'Write to', kind: 'text', placeholder: 'name@example.com' },
            ]}
          />
        </TabPanel>
        <TabPanel value="schedules">
          <EntryList
            entries={values.schedules}
            onChange={(schedules) => edit({ schedules })}
            blank={() => ({
              id: newEntryId(),
              what: 'profit_loss',
              frequency: 'monthly',
              email: '',
            })}
            addLabel="Add schedule"
            hint="Which report of the past week, month or quarter goes to whom. Only people who may see the reports get one."
            fields={[
              { key: 'what', label: 'Report', kind: 'choice', options: reports },
              { key: 'frequency', label: 'How often', kind: 'choice', options: frequencies },
              { key: 'email', label: 'Send to', kind: 'text', placeholder: 'name@example.com' },
            ]}
          />
        </TabPanel>
      </Tabs>
      {tab !== 'webhooks' && tab !== 'approvals' && (
        <SettingsSave
          state={panel}
          onSave={() =>
            panel.save({
              success: 'Automation settings saved',
              check: ({ rules, alerts, schedules }) => {
                const active = rules.filter(({ enabled }) => enabled)
                const wrong = [...active, ...alerts, ...schedules].find(
                  ({ email }) => !isEmail(email.trim()),
                )
                return wrong && `Invalid email: ${wrong.email || '(blank)'}`
              },
            })
          }
        />
      )}
    </>
  )
}
