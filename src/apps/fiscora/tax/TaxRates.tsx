import { Percent } from 'lucide-react'
import { useMemo } from 'react'
import type { Row } from '#core/data/client.ts'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import type { LedgerAccount } from '#lib/ledger/accounts.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { tellWhenUsed } from '../kit/tellWhenUsed.ts'
import { accounts } from '../ledger/accounts/accounts.ts'
import { taxRates } from '../trade/choices.ts'
import { usualRates } from './usualRates.ts'

const classes = { standard: 'Standard', reduced: 'Reduced', zero: 'Zero', exempt: 'Exempt' }
const directions = { both: 'Both', sales: 'Sales only', purchases: 'Purchases only' }
const choicesIn = (labels: Record<string, string>) =>
  Object.entries(labels).map(([value, label]) => ({ value, label }))

function ratesRegister(chart: readonly LedgerAccount[]) {
  const accountChoices = (types: string[]) =>
    chart
      .filter(({ is_active, account_type }) => is_active && types.includes(account_type))
      .map(({ id, code, name }) => ({ value: id, label: [code, name].filter(Boolean).join(' ') }))
  return defineRegister<Row<'ledgra_tax_rates'>>({
    id: 'tax-rate',
    noun: 'rate',
    icon: Percent,
    hint: 'Documents choose among these rates.',
    records: { ...taxRates, remove: tellWhenUsed(taxRates.remove) },
    removal: 'Only a rate that nothing uses can go. Deactivate the others.',
    fields: [
      {
        key: 'name',
        label: 'Name',
        required: true,
        cell: ({ name, is_default, is_active }) => (
          <span className="flex items-center gap-2">
            <span className="truncate">{name}</span>
            {is_default && <Badge tone="primary">Default</Badge>}
            {!is_active && <Badge>Inactive</Badge>}
          </span>
        ),
      },
      {
        key: 'rate',
        label: 'Rate (%)',
        kind: 'money',
        required: true,
        width: 110,
        cell: ({ rate }) => `${rate}%`,
      },
      {
        key: 'direction',
        label: 'Applies to',
        kind: 'choice',
        initial: 'both',
        choices: choicesIn(directions),
      },
      {
        key: 'tax_class',
        label: 'Class',
        kind: 'choice',
        initial: 'standard',
        choices: choicesIn(classes),
        list: 'more',
      },
      {
        key: 'output_account_id',
        label: 'Account for tax on sales',
        kind: 'choice',
        choices: accountChoices(['liability', 'asset']),
        help: 'The company’s own when left open.',
        when: ({ direction }) => direction !== 'purchases',
        list: 'more',
      },
      {
        key: 'input_account_id',
        label: 'Account for tax on purchases',
        kind: 'choice',
        choices: accountChoices(['asset', 'liability', 'expense']),
        help: 'The company’s own when left open.',
        when: ({ direction }) => direction !== 'sales',
        list: 'more',
      },
      {
        key: 'is_compound',
        label: 'Charged on top of other taxes',
        kind: 'flag',
        list: false,
      },
      { key: 'is_default', label: 'Default for new lines', kind: 'flag', list: false },
      {
        key: 'is_active',
        label: 'Offered for new lines',
        kind: 'flag',
        initial: true,
        list: false,
      },
    ],
  })
}

/** The company's tax rates, each with the accounts that it is booked to. */
export function TaxRates() {
  const { companyId } = useCompanyContext()
  const canEdit = useMay('accounting.edit')
  const chart = accounts.useList(companyId).rows
  const register = useMemo(() => ratesRegister(chart), [chart])
  const { query } = taxRates.useList(companyId)
  const addUsual = async () => {
    for (const [position, rate] of usualRates.entries()) {
      await taxRates.add({ company_id: companyId!, position, ...rate })
    }
  }
  return (
    <div className="flex flex-col gap-3">
      <RegisterView
        register={register}
        scopeId={companyId ?? undefined}
        canEdit={canEdit}
        buttons={
          query.data?.length === 0 &&
          canEdit && (
            <Button variant="outline" onClick={() => addUsual().catch(() => {})}>
              Add 20%, 5% and 0%
            </Button>
          )
        }
      />
    </div>
  )
}
