import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Field } from '#core/ui/Field.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { eligibleAccountsFor, type LedgerAccount } from '#lib/ledger/accounts.ts'
import {
  type DefaultAccountSlot,
  defaultAccountGroups,
  defaultAccountSlots,
} from '#lib/ledger/defaultAccounts.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { SettingsSave } from '../../settings/SettingsSave.tsx'
import { useSettingsObject } from '../../settings/useSettingsObject.ts'
import { accounts } from '../accounts/accounts.ts'

const notSet = ''

export default function DefaultAccountsPanel() {
  const panel = useSettingsObject('default_accounts')
  const { companyId } = useCompanyContext()
  const { query } = accounts.useList(companyId)
  return (
    <>
      <QueryView query={query} failure="The accounts could not be loaded.">
        {(chart) =>
          Object.entries(defaultAccountGroups).map(([group, title]) => (
            <SettingList key={group} title={title}>
              {defaultAccountSlots
                .filter((slot) => slot.group === group)
                .map((slot) => (
                  <SlotRow
                    key={slot.key}
                    slot={slot}
                    chart={chart}
                    value={panel.values[slot.key] ?? notSet}
                    onChange={(id) => panel.edit({ [slot.key]: id || undefined })}
                  />
                ))}
            </SettingList>
          ))
        }
      </QueryView>
      <SettingsSave
        state={panel}
        onSave={() => panel.save({ success: 'Default accounts saved' })}
      />
    </>
  )
}

interface SlotRowProps {
  slot: DefaultAccountSlot
  chart: readonly LedgerAccount[]
  value: string
  onChange: (id: string) => void
}

/** What to do where no account fits: "Add or activate an eligible asset (inventory) account first." */
const missing = ({ account_types, sub_types = [] }: DefaultAccountSlot) =>
  `Add or activate an eligible ${account_types.join(' / ')}${
    sub_types.length > 0 ? ` (${sub_types.join(', ')})` : ''
  } account first.`

function SlotRow({ slot, chart, value, onChange }: SlotRowProps) {
  const eligible = eligibleAccountsFor(slot, chart)
  const usual = chart.find(({ code, is_active }) => is_active && code === slot.code)
  return (
    <Field
      label={slot.label}
      layout="row"
      help={
        !value && usual ? `${slot.description} While not set: ${usual.code}.` : slot.description
      }
      error={eligible.length === 0 ? missing(slot) : undefined}
    >
      <Select
        className="w-60"
        value={value}
        disabled={eligible.length === 0}
        placeholder={eligible.length === 0 ? 'No eligible accounts' : 'Choose an account…'}
        options={[
          { value: notSet, label: '— Not set —' },
          ...eligible.map(({ id, code, name }) => ({ value: id, label: `${code ?? '—'} ${name}` })),
        ]}
        onValueChange={onChange}
      />
    </Field>
  )
}
