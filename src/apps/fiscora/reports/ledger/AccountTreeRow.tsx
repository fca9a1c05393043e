import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { type LedgerAccount, subTypeLabel } from '#lib/ledger/accounts.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { DrillButton } from '../kit/DrillButton.tsx'
import { ReportTableCell } from '../kit/ReportTable.tsx'
import type { RollupNode } from './accountRollup.ts'

interface AccountTreeRowProps {
  node: RollupNode
  currency?: string
  balanceOf: (account: LedgerAccount) => number
  onOpen?: (node: RollupNode) => void
}

/** An account with its own balance and that of all below it, and then those accounts. */
export function AccountTreeRow({ node, currency, balanceOf, onOpen }: AccountTreeRowProps) {
  const { money } = useFinanceFormats()
  const { code, name, depth, children, is_system, is_active, sub_type, rollup } = node
  return (
    <>
      <tr className={cn('hover:bg-muted', !is_active && 'text-muted-foreground')}>
        <ReportTableCell style={{ paddingLeft: 16 + depth * 20 }}>
          <span className="mr-3 inline-block min-w-9 text-muted-foreground tabular-nums">
            {code}
          </span>
          {name}
          {is_system && <Badge className="ml-2">System</Badge>}
          {!is_active && <Badge className="ml-2">Archived</Badge>}
        </ReportTableCell>
        <ReportTableCell className="text-muted-foreground">
          {subTypeLabel(sub_type)}
        </ReportTableCell>
        <ReportTableCell mono right>
          <DrillButton onClick={onOpen && (() => onOpen(node))}>
            {money(balanceOf(node), currency)}
          </DrillButton>
        </ReportTableCell>
        <ReportTableCell mono right>
          {children.length > 0 && money(rollup, currency)}
        </ReportTableCell>
      </tr>
      {children.map((child) => (
        <AccountTreeRow
          key={child.id}
          node={child}
          currency={currency}
          balanceOf={balanceOf}
          onOpen={onOpen}
        />
      ))}
    </>
  )
}
