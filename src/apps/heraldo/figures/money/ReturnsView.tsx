/*
 * Frames the views on earnings: it holds the chosen credit model and currency, loads the returns
 * for them, and hands the result to its children. Changing either choice runs `useReturns` with
 * the new values. The children are a function, called once the data is there and some campaign has
 * earned something; until then loading, failure or the empty state is shown in their place.
 */
import { ShoppingCart } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { writeMoney } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { attributionModels, type CampaignReturn, useReturns } from './returns.ts'

interface ReturnsViewProps {
  children: (shown: {
    campaigns: CampaignReturn[]
    months: { month: string; revenue: number }[]
    money: (amount: number) => string
  }) => ReactNode
}

/** What was earned, by the chosen way to credit it and in one currency at a time. */
export function ReturnsView({ children }: ReturnsViewProps) {
  // Has to be one of the values in `attributionModels`, as the description is looked up by it and
  // the database call receives it.
  const [model, setModel] = useState('last_touch')
  // Stays undefined until somebody picks one, which leaves the choice to `useReturns`.
  const [chosen, setChosen] = useState<string>()
  // `currency` is the one actually in use, so the select and the money format follow it and not
  // `chosen`.
  const { query, currency, currencies, months } = useReturns(model, chosen)
  const money = (amount: number) => writeMoney(amount, currency)
  return (
    <>
      <Toolbar>
        <SegmentedControl
          label="Credit"
          value={model}
          onValueChange={setModel}
          options={attributionModels}
        />
        {currencies.length > 1 && (
          <Select
            aria-label="Currency"
            className="w-24"
            value={currency}
            onValueChange={setChosen}
            options={currencies.map((value) => ({ value, label: value }))}
          />
        )}
        <p className="text-muted-foreground">
          {attributionModels.find(({ value }) => value === model)?.description}
        </p>
      </Toolbar>
      <QueryView query={query} failure="What was earned could not be loaded.">
        {(campaigns) =>
          campaigns.some(({ revenue }) => revenue !== 0) ? (
            children({ campaigns, months, money })
          ) : (
            <EmptyState
              icon={ShoppingCart}
              title="No purchases yet"
              description="Have your shop report them to this workspace. They are credited to the campaigns that the buyer had clicked in the 30 days before."
            />
          )
        }
      </QueryView>
    </>
  )
}
