/*
 * Shows a contract as a card that opens as a whole and has a menu of its own. The card keeps no
 * state: opening goes to `onOpen` with the full contract, and the menu entries come ready from the
 * caller.
 */
import { Card } from '#core/ui/Card.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import type { Command } from '#core/ui/commands.ts'
import { useNotation } from '#core/ui/notation.ts'
import { contractTypes, kindOf } from '#lib/contracts/contracts.ts'
import {
  ContractPriorityBadge,
  ContractStatusBadge,
  formatContractValue,
  RiskScoreBar,
  riskOf,
} from '../parts/looks.tsx'
import type { Contract } from '../records/contracts.ts'

interface ContractCardProps {
  contract: Contract
  onOpen: (contract: Contract) => void
  commands: Command[]
}

export function ContractCard({ contract, onOpen, commands }: ContractCardProps) {
  const { day } = useNotation()
  const { title, contract_type, expiration_date, value, currency } = contract
  // An invisible button lies over the whole card and does the opening. The menu has to come after
  // it: both are positioned, so the later one lies on top and can still be pressed. The padding
  // beside the title leaves room for it. The risk bar is left out only for null, so a score of 0
  // does show. Without an expiration date that line is dropped.
  return (
    <Card interactive className="relative flex h-full flex-col gap-2.5">
      <div className="min-w-0 pr-8">
        <p className="truncate font-medium">{title}</p>
        <p className="truncate text-muted-foreground text-xs">
          {kindOf(contractTypes, contract_type)?.label}
        </p>
      </div>
      <div className="flex items-center justify-between gap-2">
        <ContractStatusBadge status={contract.status} />
        <ContractPriorityBadge priority={contract.priority} />
      </div>
      <div className="flex items-center justify-between gap-3">
        <span className="font-medium tabular-nums">{formatContractValue(value, currency)}</span>
        {riskOf(contract) !== null && <RiskScoreBar score={riskOf(contract)} />}
      </div>
      {expiration_date && (
        <p className="text-muted-foreground text-xs">Expires {day(expiration_date)}</p>
      )}
      <button
        type="button"
        aria-label={`Open ${title}`}
        className="absolute inset-0 rounded-lg"
        onClick={() => onOpen(contract)}
      />
      <CommandMenu
        commands={commands}
        label={`Actions for ${title}`}
        className="absolute top-3 right-3"
      />
    </Card>
  )
}
