import { Plus, Trash2 } from 'lucide-react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import type { Dimension } from '#lib/ledger/financeSettings.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { newEntryId } from '../../settings/newEntryId.ts'
import { ChoiceRow, GroupRow, NumberRow, SwitchRow } from '../../settings/rows.tsx'
import { SettingsSave } from '../../settings/SettingsSave.tsx'
import { useSettingsSubTab } from '../../settings/settingsFragment.ts'
import { useSettingsObject } from '../../settings/useSettingsObject.ts'
import { AccountCodeRow } from './AccountCodeRow.tsx'
import {
  accountingBases,
  type DimensionKey,
  dimensionColumns,
  taggedKinds,
} from './accountingPolicy.ts'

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
  const panel = useSettingsObject('accounting_policy')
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
              help="Entries that a schedule leaves as drafts. Above 0, those up to this amount are posted."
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
              help="What earlier years earned stands under it in the balance sheet."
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

const names: Record<DimensionKey, string> = {
  class: 'Class',
  cost_center: 'Cost Center',
  location: 'Location',
  project: 'Project',
}

interface DimensionsProps {
  dimensions: readonly Dimension[]
  onChange: (dimensions: Dimension[]) => void
}

function Dimensions({ dimensions, onChange }: DimensionsProps) {
  const change = (id: string, next: Partial<Dimension>) =>
    onChange(dimensions.map((each) => (each.id === id ? { ...each, ...next } : each)))
  const known = dimensions.filter(({ key }) => key in dimensionColumns)
  const free = (Object.keys(names) as DimensionKey[]).filter((name) =>
    known.every(({ key }) => key !== name),
  )
  return (
    <div className="flex flex-col gap-3">
      <p className="text-muted-foreground">
        Invoices and bills show the ones that are on. A required one is asked for when something is
        posted by hand to income or expenses.
      </p>
      <SettingList>
        {known.map(({ id, key, label, enabled, required_on }) => (
          <div key={id} className="flex flex-col gap-3">
            <div className="flex items-center gap-3">
              <Switch
                aria-label={`Use ${label || 'this dimension'}`}
                checked={enabled}
                onCheckedChange={(on) => change(id, { enabled: on })}
              />
              <Input
                aria-label="Name of the dimension"
                placeholder={names[key]}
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
                {Object.entries(taggedKinds).map(([kind, name]) => (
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
      <div className="flex gap-2">
        {free.map((key) => (
          <Button
            key={key}
            variant="outline"
            onClick={() =>
              onChange([
                ...dimensions,
                { id: newEntryId(), key, label: names[key], required_on: [], enabled: true },
              ])
            }
          >
            <Plus aria-hidden /> {names[key]}
          </Button>
        ))}
      </div>
    </div>
  )
}
