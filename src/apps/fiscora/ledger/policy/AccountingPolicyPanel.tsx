import { Plus, Trash2 } from 'lucide-react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { newEntryId } from '../../settings/newEntryId.ts'
import { ChoiceRow, GroupRow, NumberRow, SwitchRow } from '../../settings/rows.tsx'
import { SettingsSave } from '../../settings/SettingsSave.tsx'
import { useSettingsSubTab } from '../../settings/settingsFragment.ts'
import { useSettingsObject } from '../../settings/useSettingsObject.ts'
import { AccountCodeRow } from './AccountCodeRow.tsx'
import { accountingBases, accountingPolicyDefaults, type Dimension } from './accountingPolicy.ts'

const tabs = [
  { value: 'policy' as const, label: 'Policy' },
  { value: 'accounts' as const, label: 'System accounts' },
  { value: 'dimensions' as const, label: 'Dimensions' },
]
const strengths = {
  soft: 'Soft: some may post',
  hard: 'Hard: nobody posts',
}
const overrideRoles = {
  owner: 'Owner of the workspace',
  admin: 'Admins',
  accountant: 'Own role “Accountant”',
  controller: 'Own role “Controller”',
}

export default function AccountingPolicyPanel() {
  const panel = useSettingsObject('accounting_policy', accountingPolicyDefaults)
  const [tab, setTab] = useSettingsSubTab(
    'accounting-policy',
    'policy',
    tabs.map(({ value }) => value),
  )
  const { values, edit } = panel
  const { currency } = useFinanceFormats()
  const switchRole = (role: string, on: boolean) =>
    edit({
      period_lock_override_roles: on
        ? [...values.period_lock_override_roles, role]
        : values.period_lock_override_roles.filter((each) => each !== role),
    })

  return (
    <>
      <Tabs label="Accounting policy" tabs={tabs} value={tab} onValueChange={setTab}>
        <TabPanel value="policy">
          <SettingList title="Closed periods">
            <ChoiceRow
              label="A closed period is"
              value={values.period_lock_strength}
              options={strengths as Record<string, string>}
              onChange={(period_lock_strength) => edit({ period_lock_strength })}
            />
            {values.period_lock_strength === 'soft' && (
              <GroupRow label="Who may post into it" help="The audit trail says when they do.">
                <div className="grid grid-cols-2 gap-2">
                  {Object.entries(overrideRoles).map(([role, label]) => (
                    <Checkbox
                      key={role}
                      label={label}
                      checked={values.period_lock_override_roles.includes(role)}
                      onCheckedChange={(on) => switchRole(role, on)}
                    />
                  ))}
                </div>
              </GroupRow>
            )}
            <SwitchRow
              label="Lock the opening balances"
              help="Nothing more is posted to their account."
              value={values.opening_balances_locked}
              onChange={(opening_balances_locked) => edit({ opening_balances_locked })}
            />
          </SettingList>
          <SettingList title="Approval">
            <SwitchRow
              label="Large entries need approval"
              help="Written by hand, they are posted by those who may approve in accounting. Others save a draft."
              value={values.approval_enabled}
              onChange={(approval_enabled) => edit({ approval_enabled })}
            />
            {values.approval_enabled && (
              <NumberRow
                label="From amounts over"
                step="0.01"
                suffix={currency}
                value={values.approval_required_over}
                onChange={(approval_required_over) => edit({ approval_required_over })}
              />
            )}
            <NumberRow
              label="Post by itself up to"
              help="Noted here; drafts wait to be posted by hand, whatever their amount."
              step="0.01"
              suffix={currency}
              value={values.auto_post_threshold}
              onChange={(auto_post_threshold) => edit({ auto_post_threshold })}
            />
          </SettingList>
          <SettingList title="Basis">
            <ChoiceRow
              label="Accounting basis"
              isWide
              help="Noted for your accountant: the reports are accrual."
              value={values.basis}
              options={accountingBases}
              onChange={(basis) => edit({ basis })}
            />
          </SettingList>
        </TabPanel>
        <TabPanel value="accounts">
          <SettingList>
            <AccountCodeRow
              label="Retained earnings"
              help="What earlier years earned."
              types={['equity']}
              value={values.retained_earnings_account}
              onChange={(retained_earnings_account) => edit({ retained_earnings_account })}
            />
            <AccountCodeRow
              label="Rounding"
              help="The cent that a conversion leaves over."
              types={['expense', 'revenue']}
              value={values.rounding_account}
              onChange={(rounding_account) => edit({ rounding_account })}
            />
            <AccountCodeRow
              label="Suspense"
              help="For amounts that nobody can place yet. Nothing is posted there by itself."
              types={['asset', 'liability']}
              value={values.suspense_account}
              onChange={(suspense_account) => edit({ suspense_account })}
            />
          </SettingList>
        </TabPanel>
        <TabPanel value="dimensions">
          <Dimensions
            dimensions={values.dimensions}
            onChange={(dimensions) => edit({ dimensions })}
          />
        </TabPanel>
      </Tabs>
      <SettingsSave
        state={panel}
        onSave={() =>
          panel.save({
            success: 'Accounting policy saved',
            check: ({ dimensions, approval_required_over }) =>
              dimensions.some(({ label }) => !label.trim())
                ? 'Give every dimension a name'
                : approval_required_over < 0
                  ? 'The amount for approval can’t be below zero'
                  : undefined,
          })
        }
      />
    </>
  )
}

const documentKinds = {
  journal: 'Journal entries',
  invoice: 'Invoices',
  bill: 'Bills',
  expense: 'Expenses',
}

interface DimensionsProps {
  dimensions: readonly Dimension[]
  onChange: (dimensions: Dimension[]) => void
}

function Dimensions({ dimensions, onChange }: DimensionsProps) {
  const change = (id: string, next: Partial<Dimension>) =>
    onChange(dimensions.map((each) => (each.id === id ? { ...each, ...next } : each)))
  const add = () => {
    const id = newEntryId()
    onChange([...dimensions, { id, key: id, label: '', required_on: [], enabled: true }])
  }
  return (
    <div className="flex flex-col gap-3">
      <Notice>Noted here; no document asks for a dimension because of it yet.</Notice>
      <SettingList>
        {dimensions.map(({ id, label, enabled, required_on }) => (
          <div key={id} className="flex flex-col gap-3">
            <div className="flex items-center gap-3">
              <Switch
                aria-label={`Use ${label || 'this dimension'}`}
                checked={enabled}
                onCheckedChange={(on) => change(id, { enabled: on })}
              />
              <Input
                aria-label="Name of the dimension"
                placeholder="Department, region…"
                value={label}
                onValueChange={(text) => change(id, { label: text })}
              />
              <IconButton
                icon={Trash2}
                label={`Remove ${label || 'this dimension'}`}
                onClick={() => onChange(dimensions.filter((each) => each.id !== id))}
              />
            </div>
            {enabled && (
              <div className="flex flex-wrap gap-4 pl-11">
                <span className="text-muted-foreground">Required on</span>
                {Object.entries(documentKinds).map(([kind, name]) => (
                  <Checkbox
                    key={kind}
                    label={name}
                    checked={required_on.includes(kind)}
                    onCheckedChange={(on) =>
                      change(id, {
                        required_on: on
                          ? [...required_on, kind]
                          : required_on.filter((each) => each !== kind),
                      })
                    }
                  />
                ))}
              </div>
            )}
          </div>
        ))}
      </SettingList>
      <Button variant="outline" className="self-start" onClick={add}>
        <Plus aria-hidden /> Add dimension
      </Button>
    </div>
  )
}
