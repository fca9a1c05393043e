/*
 * Describes the columns of the contract table: for each one its header, its widths, how a cell is
 * drawn and, for all but the priority, the value to sort by. The function takes the writers of the
 * current notation, because the expiry date is written with day; ContractList builds the columns
 * anew when these change. Sort values are the raw fields, while cells show labels, badges and
 * formatted text.
 */
import type { Column } from '#core/ui/DataTable.tsx'
import type { Writers } from '#core/ui/notation.ts'
import {
  ContractPriorityBadge,
  ContractStatusBadge,
  formatContractValue,
  RiskScoreBar,
  riskOf,
  typeLabel,
} from '../parts/looks.tsx'
import type { Contract } from '../records/contracts.ts'

/** Each sorts by the column that is its id, in the database. */
export const contractColumns = ({ day }: Writers): Column<Contract>[] => [
  {
    id: 'title',
    header: 'Contract',
    minWidth: 200,
    sort: ({ title }) => title,
    cell: ({ title }) => <span className="font-medium">{title}</span>,
  },
  {
    id: 'contract_number',
    header: 'Number',
    width: 95,
    spare: 4,
    sort: ({ contract_number }) => contract_number,
    // A dash stands for a missing number, so that the cell isn't blank; the counterparty and the
    // expiry date do the same.
    cell: ({ contract_number }) => contract_number ?? '—',
  },
  {
    id: 'contract_type',
    header: 'Type',
    width: 145,
    spare: 3,
    sort: ({ contract_type }) => contract_type,
    cell: ({ contract_type }) => typeLabel(contract_type),
  },
  {
    id: 'counterparty',
    header: 'Counterparty',
    width: 160,
    spare: 5,
    sort: ({ counterparty }) => counterparty,
    cell: ({ counterparty }) => counterparty ?? '—',
  },
  {
    id: 'status',
    header: 'Status',
    width: 145,
    // The key decides the place and not its label: "negotiation" sorts under n, although
    // contractStatuses calls it "In negotiation".
    sort: ({ status }) => status,
    cell: ({ status }) => <ContractStatusBadge status={status} />,
  },
  {
    id: 'value',
    header: 'Value',
    width: 150,
    align: 'right',
    sort: ({ value }) => value,
    // The amount needs its currency beside it, but the sort compares bare amounts across
    // currencies.
    cell: ({ value, currency }) => formatContractValue(value, currency),
  },
  {
    id: 'risk_score',
    header: 'Risk',
    width: 120,
    spare: 1,
    sort: ({ risk_score }) => risk_score,
    // Takes the whole contract because riskOf does; the sort goes by the risk_score field alone.
    cell: (contract) => <RiskScoreBar score={riskOf(contract)} />,
  },
  {
    id: 'expiration_date',
    header: 'Expires',
    width: 120,
    sort: ({ expiration_date }) => expiration_date,
    cell: ({ expiration_date }) => (expiration_date ? day(expiration_date) : '—'),
  },
  {
    id: 'priority',
    header: 'Priority',
    width: 90,
    spare: 2,
    cell: ({ priority }) => <ContractPriorityBadge priority={priority} />,
  },
]
