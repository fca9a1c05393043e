import { Download, Scale } from 'lucide-react'
import { useMemo } from 'react'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { localToday } from '#lib/day.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { type FinanceFormats, useFinanceFormats } from '../frame/formats.ts'
import { type ExchangeRate, exchangeRates, fetchLatestFxRates } from './exchangeRates.ts'

const ratesRegister = ({ currency: baseCurrency, figure }: FinanceFormats) =>
  defineRegister<ExchangeRate>({
    id: 'exchange-rate',
    noun: 'rate',
    icon: Scale,
    hint: 'Fetch the rates of the day, or add the ones that your bank gave you.',
    records: exchangeRates,
    isOpen: ({ company_id }) => company_id !== null,
    fields: [
      {
        key: 'quote_currency',
        label: 'Currency',
        required: true,
        initial: baseCurrency === 'EUR' ? 'USD' : 'EUR',
        input: ({ value, onChange }) => <CurrencyPicker value={value} onChange={onChange} />,
        check: (currency, { base_currency }) =>
          currency === base_currency ? 'Choose two different currencies.' : undefined,
      },
      {
        key: 'rate',
        label: `Rate`,
        kind: 'money',
        required: true,
        initial: '1',
        width: 150,
        help: 'Units of this currency for one of the base.',
        check: (rate) => (Number(rate) > 0 ? undefined : 'Enter a rate above 0.'),
        // Below one another to the fourth decimal; a small currency has more.
        cell: ({ rate }) => figure(rate, Math.max(4, String(rate).split('.')[1]?.length ?? 0)),
      },
      {
        key: 'base_currency',
        label: 'For one',
        required: true,
        initial: baseCurrency,
        width: 110,
        input: ({ value, onChange }) => <CurrencyPicker value={value} onChange={onChange} />,
      },
      {
        key: 'rate_date',
        label: 'Day',
        kind: 'day',
        required: true,
        initial: () => localToday(),
        width: 150,
      },
      {
        key: 'source',
        label: 'From',
        form: false,
        width: 150,
        cell: ({ company_id }) => (company_id ? 'Entered by hand' : 'Daily rates'),
      },
    ],
  })

export default function ExchangeRates() {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const canEdit = useMay('accounting.edit')
  const register = useMemo(() => ratesRegister(formats), [formats])
  const fetchRates: Command = {
    id: 'exchange-rate.fetch',
    label: 'Fetch today’s rates',
    icon: Download,
    available: canEdit && companyId !== null,
    run: () => fetchLatestFxRates(companyId!),
  }
  useCommands([fetchRates])
  return (
    <>
      <RegisterView
        register={register}
        scopeId={companyId ?? undefined}
        canEdit={canEdit}
        buttons={canEdit && <CommandButton command={fetchRates} />}
      />
      <p className="shrink-0 text-muted-foreground text-xs">
        Daily rates come from{' '}
        <a
          href="https://www.exchangerate-api.com"
          target="_blank"
          rel="noreferrer"
          className="underline hover:text-foreground"
        >
          Exchange Rate API
        </a>{' '}
        unless another service is set up.
      </p>
    </>
  )
}
