import { Plus, X } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useEquity } from '../frame/EquityProvider.tsx'
import { MoneyInput } from '../parts/MoneyInput.tsx'
import type { EnteredInvestor } from './closingProposal.ts'

interface InvestorListProps {
  lead: string
  leadShares: number
  investors: EnteredInvestor[]
  /** Of each, in the same order. */
  shares: number[]
  onChange: (investors: EnteredInvestor[]) => void
}

/** Who brings the new money. The lead takes what the others leave. */
export function InvestorList({ lead, leadShares, investors, shares, onChange }: InvestorListProps) {
  const { format } = useEquity()
  const countOf = (count: number) => (
    <span className="w-36 text-right text-muted-foreground tabular-nums max-sm:w-auto max-sm:flex-1">
      {format.formatNumber(count)} shares
    </span>
  )
  return (
    <section aria-labelledby="investors">
      <div className="flex h-8 items-center justify-between">
        <h3 id="investors" className="font-semibold">
          New money
        </h3>
        <Button
          variant="ghost"
          size="sm"
          onClick={() => onChange([...investors, { name: '', amount: '' }])}
        >
          <Plus /> Add investor
        </Button>
      </div>
      <ul className="divide-y border-y">
        <li className="flex h-11 items-center gap-3">
          <span className="min-w-0 flex-1 truncate">{lead}</span>
          {countOf(leadShares)}
          {investors.length > 0 && <span className="w-8" />}
        </li>
        {investors.map((investor, i) => {
          const change = (values: Partial<EnteredInvestor>) =>
            onChange(investors.with(i, { ...investor, ...values }))
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: two of them may be alike while they are typed.
            <li key={i} className="flex items-center gap-3 py-2 max-sm:flex-wrap">
              <Input
                required
                aria-label={`Name of investor ${i + 2}`}
                placeholder="Name"
                className="min-w-32 flex-1"
                value={investor.name}
                onValueChange={(name) => change({ name, email: null })}
              />
              <MoneyInput
                required
                aria-label={`Amount of investor ${i + 2}`}
                className="w-40"
                value={investor.amount}
                onChange={(amount) => change({ amount })}
              />
              {countOf(shares[i] ?? 0)}
              <IconButton
                icon={X}
                label={`Remove ${investor.name || 'this investor'}`}
                onClick={() => onChange(investors.toSpliced(i, 1))}
              />
            </li>
          )
        })}
      </ul>
    </section>
  )
}
