/*
 * Shows the history of this one contract by passing its id to ContractHistory.
 */
import { ContractHistory } from '../audit/ContractHistory.tsx'
import type { ContractTabProps } from './contractTabs.ts'

export default function LogTab({ contract }: ContractTabProps) {
  return (
    <div className="max-w-2xl">
      <ContractHistory of={{ recordId: contract.id }} />
    </div>
  )
}
