import { Plus, Trash2 } from 'lucide-react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Select } from '#core/ui/Select.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import type { FinanceSettings } from '#lib/ledger/financeSettings.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { newEntryId } from '../../settings/newEntryId.ts'
import { ChoiceRow, NumberRow, SwitchRow, TextRow } from '../../settings/rows.tsx'
import { SettingsSave } from '../../settings/SettingsSave.tsx'
import { useSettingsSubTab } from '../../settings/settingsFragment.ts'
import { useSettingsObject } from '../../settings/useSettingsObject.ts'
import { AccountChoice } from './AccountChoice.tsx'
import { AccountCodeRow } from './AccountCodeRow.tsx'

type BankingRule = FinanceSettings['banking']['rules'][number]

const tabs = [
  { value: 'accounts' as const, label: 'Accounts' },
  { value: 'statements' as const, label: 'Statements' },
  { value: 'matching' as const, label: 'Matching' },
  { value: 'rules' as const, label: 'Rules' },
]
const formats: Record<string, string> = {
  auto: 'By the file itself',
  csv: 'CSV',
  ofx: 'OFX',
  qif: 'QIF',
  mt940: 'MT940',
  camt053: 'CAMT.053',
}
const fields = { description: 'Description', counterparty: 'Counterparty', amount: 'Amount' }
const operators = {
  contains: 'contains',
  equals: 'equals',
  starts_with: 'starts with',
  regex: 'matches regex',
}
const optionsOf = (words: Record<string, string>) =>
  Object.entries(words).map(([value, label]) => ({ value, label }))

export default function BankingDefaultsPanel() {
  const panel = useSettingsObject('banking')
  const [tab, setTab] = useSettingsSubTab(
    'banking-defaults',
    'accounts',
    tabs.map(({ value }) => value),
  )
  const { values, edit } = panel
  const { currency } = useFinanceFormats()
  return (
    <>
      <Tabs label="Banking defaults" tabs={tabs} value={tab} onValueChange={setTab}>
        <TabPanel value="accounts">
          <SettingList>
            <AccountCodeRow
              label="Clearing"
              help="Money on its way between two accounts."
              types={['asset', 'liability']}
              value={values.default_clearing_account}
              onChange={(default_clearing_account) => edit({ default_clearing_account })}
            />
            <AccountCodeRow
              label="Bank fees"
              types={['expense']}
              value={values.default_fee_account}
              onChange={(default_fee_account) => edit({ default_fee_account })}
            />
            <AccountCodeRow
              label="Interest received"
              types={['revenue']}
              value={values.default_interest_income_account}
              onChange={(code) => edit({ default_interest_income_account: code })}
            />
            <AccountCodeRow
              label="Interest paid"
              types={['expense']}
              value={values.default_interest_expense_account}
              onChange={(code) => edit({ default_interest_expense_account: code })}
            />
            <AccountCodeRow
              label="Rounding"
              help="What a reconciliation within its tolerance leaves over."
              types={['expense', 'revenue']}
              value={values.default_rounding_account}
              onChange={(default_rounding_account) => edit({ default_rounding_account })}
            />
          </SettingList>
        </TabPanel>
        <TabPanel value="statements">
          <SettingList>
            <ChoiceRow
              label="Format of statements"
              value={values.statement_format}
              options={formats}
              onChange={(statement_format) => edit({ statement_format })}
            />
            <SwitchRow
              label="Refuse OFX files with faults"
              value={values.ofx_strict_mode}
              onChange={(ofx_strict_mode) => edit({ ofx_strict_mode })}
            />
          </SettingList>
          <SettingList title="Columns of CSV files">
            <TextRow
              label="Date"
              value={values.csv_date_column}
              onChange={(csv_date_column) => edit({ csv_date_column })}
            />
            <TextRow
              label="Amount"
              value={values.csv_amount_column}
              onChange={(csv_amount_column) => edit({ csv_amount_column })}
            />
            <TextRow
              label="Description"
              value={values.csv_description_column}
              onChange={(csv_description_column) => edit({ csv_description_column })}
            />
            <SwitchRow
              label="Swap money in and money out"
              help="For banks that write payments without a minus sign."
              value={values.csv_invert_amount}
              onChange={(csv_invert_amount) => edit({ csv_invert_amount })}
            />
          </SettingList>
        </TabPanel>
        <TabPanel value="matching">
          <SettingList>
            <SwitchRow
              label="Match bank lines by themselves"
              value={values.auto_match_enabled}
              onChange={(auto_match_enabled) => edit({ auto_match_enabled })}
            />
            <NumberRow
              label="How sure a match has to be"
              suffix="%"
              value={values.match_confidence_threshold}
              onChange={(match_confidence_threshold) => edit({ match_confidence_threshold })}
            />
            <NumberRow
              label="Amounts may differ by"
              step="0.01"
              suffix={currency}
              value={values.reconciliation_tolerance_amount}
              onChange={(amount) => edit({ reconciliation_tolerance_amount: amount })}
            />
            <NumberRow
              label="Dates may differ by"
              suffix="days"
              value={values.reconciliation_tolerance_days}
              onChange={(days) => edit({ reconciliation_tolerance_days: days })}
            />
          </SettingList>
        </TabPanel>
        <TabPanel value="rules">
          <Rules rules={values.rules} onChange={(rules) => edit({ rules })} />
        </TabPanel>
      </Tabs>
      {tab === 'rules' && (
        <Notice className="mt-4">
          These suggest an account for lines of a statement that no rule under Bank Rules takes.
        </Notice>
      )}
      <SettingsSave
        state={panel}
        onSave={() =>
          panel.save({
            success: 'Banking defaults saved',
            check: ({ match_confidence_threshold: sure }) =>
              sure < 0 || sure > 100 ? 'Match confidence must be between 0 and 100' : undefined,
          })
        }
      />
    </>
  )
}

interface RulesProps {
  rules: readonly BankingRule[]
  onChange: (rules: BankingRule[]) => void
}

function Rules({ rules, onChange }: RulesProps) {
  const change = (id: string, next: Partial<BankingRule>) =>
    onChange(rules.map((rule) => (rule.id === id ? { ...rule, ...next } : rule)))
  const add = () =>
    onChange([
      ...rules,
      { id: newEntryId(), field: 'description', operator: 'contains', value: '', account_id: '' },
    ])
  return (
    <div className="flex flex-col gap-3">
      {rules.length === 0 && (
        <p className="text-muted-foreground">
          A rule says to which account a bank line belongs, by its text or amount.
        </p>
      )}
      {rules.length > 0 && (
        <SettingList>
          {rules.map(({ id, field, operator, value, account_id }) => (
            <div key={id} className="grid grid-cols-[8rem_8rem_1fr_1.2fr_auto] gap-2">
              <Select
                aria-label="Field"
                value={field}
                options={optionsOf(fields)}
                onValueChange={(next) => change(id, { field: next })}
              />
              <Select
                aria-label="Condition"
                value={operator}
                options={optionsOf(operators)}
                onValueChange={(next) => change(id, { operator: next })}
              />
              <Input
                aria-label="Text or amount"
                value={value}
                onValueChange={(next) => change(id, { value: next })}
              />
              <AccountChoice
                label="Account"
                value={account_id}
                onChange={(next) => change(id, { account_id: next })}
              />
              <IconButton
                icon={Trash2}
                label="Remove this rule"
                onClick={() => onChange(rules.filter((rule) => rule.id !== id))}
              />
            </div>
          ))}
        </SettingList>
      )}
      <Button variant="outline" className="self-start" onClick={add}>
        <Plus aria-hidden /> Add rule
      </Button>
    </div>
  )
}
