import { Calculator } from 'lucide-react'
import { useMemo } from 'react'
import { Card } from '#core/ui/Card.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { currencyDigits } from '#lib/currency.ts'
import { localToday } from '#lib/day.ts'
import { roundTo, toNumber } from '#lib/number.ts'
import { UnpricedClasses } from '../../classes/UnpricedClasses.tsx'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { useGrantPrice } from '../../grants/useGrantPrice.ts'
import { MoneyInput } from '../../parts/MoneyInput.tsx'
import { type Capital, hasNoHolders, useCapTable } from '../../parts/useCapTable.ts'
import { useColumns } from '../../parts/useColumns.ts'
import { useFields } from '../../parts/useFields.ts'
import { useFigures } from '../../parts/useFigures.ts'
import { moneyWords } from '../waterfall/moneyWords.ts'
import { prepareGrantWorth } from './grantWorth.ts'

/** What a grant could be worth to whoever gets it. */
export default function EquityCalculator() {
  const { companyId, navigate } = useEquity()
  return (
    <QueryView
      query={useCapTable()}
      failure="The cap table could not be loaded."
      isEmpty={hasNoHolders}
      empty={
        <EmptyState
          icon={Calculator}
          title="No cap table yet"
          description="What a grant is worth depends on everybody else’s shares."
          actionLabel="Open the cap table"
          onAction={() => navigate('cap_table')}
        />
      }
    >
      {(capital) => <GrantWorth key={companyId} capital={capital} />}
    </QueryView>
  )
}

interface Line {
  exitValue: number
  worth: number
  perShare: number
}

const otherPrices = [0.25, 0.5, 1, 2, 4]

function GrantWorth({ capital }: { capital: Capital }) {
  const { settings, format } = useEquity()
  const { formatPercent, formatPrice } = useFigures()
  const { money, price } = useColumns()
  const { strikePrice } = useGrantPrice(undefined)
  const { currency, waterfall } = settings
  const [typed, set] = useFields<
    Record<'shares' | 'dilution' | 'exitValue', string> & {
      strikePrice?: string
    }
  >({
    shares: '10000',
    dilution: '20',
    exitValue: String(waterfall.defaultMaxExit),
  })
  const shares = Math.floor(Math.max(0, toNumber(typed.shares)))
  const strike = toNumber(typed.strikePrice ?? strikePrice)
  const dilution = toNumber(typed.dilution)
  const exitValue = toNumber(typed.exitValue)

  const worthAt = useMemo(
    () =>
      prepareGrantWorth(
        capital,
        { shares, strikePrice: strike, dilutionPct: dilution },
        localToday(),
        currencyDigits(currency),
      ),
    [capital, shares, strike, dilution, currency],
  )
  const lineAt = (value: number): Line => {
    const worth = worthAt(value)
    return { exitValue: value, worth, perShare: shares > 0 ? roundTo(worth / shares, 4) : 0 }
  }
  const { worth, perShare } = lineAt(exitValue)
  // The grant is taken from the pool, as far as that reaches.
  const { fullyDilutedShares, reservedShares } = capital.table
  const all = fullyDilutedShares + Math.max(0, shares - reservedShares)
  const columns = useMemo<Column<Line>[]>(
    () => [
      {
        id: 'exitValue',
        header: 'The company is sold for',
        cell: (line) => format.formatCurrency(line.exitValue),
      },
      money('worth', 'The grant brings', 170, (line) => line.worth),
      price('perShare', 'Per share', 120, (line) => line.perShare),
    ],
    [money, price, format],
  )

  return (
    <>
      <Card className="grid grid-cols-4 max-lg:grid-cols-2 gap-4">
        <Field label="Shares" name="shares">
          <NumericInput value={typed.shares} onChange={(text) => set({ shares: text })} />
        </Field>
        <Field label="Strike price" name="strikePrice" help="0 for stock awards.">
          <MoneyInput
            perShare
            value={typed.strikePrice ?? strikePrice}
            onChange={(text) => set({ strikePrice: text })}
          />
        </Field>
        <Field label="The company is sold for" name="exitValue">
          <MoneyInput value={typed.exitValue} onChange={(text) => set({ exitValue: text })} />
        </Field>
        <Field
          label="Later investors own"
          name="dilution"
          help="What the rounds until then will cost everybody."
        >
          <NumericInput
            suffix="%"
            value={typed.dilution}
            onChange={(text) => set({ dilution: text })}
          />
        </Field>
      </Card>
      <FigureRow>
        <Figure
          label="The grant brings"
          value={format.formatCurrency(worth)}
          detail="after the strike price, before tax"
        />
        <Figure label="Per share" value={formatPrice(perShare)} />
        <Figure
          label="Part of the company"
          value={formatPercent(all > 0 ? (shares / all) * 100 : 0)}
          detail="today, fully diluted"
        />
      </FigureRow>
      <UnpricedClasses shareClasses={capital.shareClasses} />
      <Section
        title="At other prices"
        description={`Once everything has vested. Investors take their preferences first. ${moneyWords(capital.safes, format)}`}
      >
        <DataTable
          label="At other prices"
          columns={columns}
          rows={otherPrices.map((factor) => lineAt(exitValue * factor))}
          empty={null}
          rowId={(line) => String(line.exitValue)}
        />
      </Section>
    </>
  )
}
