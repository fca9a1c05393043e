/*
 * Draws one investor as a list item with avatar, name and warmth, and puts their id in the shared
 * selection when pressed. It must stand inside a list element.
 */
import type { ReactNode } from 'react'
import { Avatar } from '#core/ui/Avatar.tsx'
import type { FundraiseInvestor } from '#lib/fundraising/records.ts'
import { useFundraiseState } from '../records/fundraise.ts'
import { WarmthDot } from './marks.tsx'

interface InvestorRowProps {
  investor: FundraiseInvestor
  /** Below the name; the firm without it. */
  detail?: ReactNode
  /** At the right end. */
  children?: ReactNode
}

/** An investor in a list: a press opens their panel. */
export function InvestorRow({ investor, detail, children }: InvestorRowProps) {
  const { setSelectedInvestorId } = useFundraiseState()
  const { id, name, firm, warmth } = investor
  // The name's after element covers the whole item, because the item is the nearest positioned
  // ancestor. Making the button relative would shrink the area to the name. A control passed as
  // children needs a position of its own to lie above that cover.
  return (
    <li className="relative -mx-2 flex min-w-0 items-center gap-3 rounded-md px-2 py-1.5 hover:bg-accent/60">
      <Avatar name={name} />
      <div className="min-w-0 flex-1">
        <p className="flex items-center gap-1.5">
          <button
            type="button"
            className="truncate font-medium after:absolute after:inset-0 after:rounded-md"
            onClick={() => setSelectedInvestorId(id)}
          >
            {name}
          </button>
          <WarmthDot warmth={warmth} />
        </p>
        <p className="truncate text-muted-foreground text-xs">{detail ?? firm}</p>
      </div>
      {children}
    </li>
  )
}
