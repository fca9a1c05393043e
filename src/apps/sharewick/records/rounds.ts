import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type FundingRound = Row<'sharewick_funding_rounds'>

export const roundRecords = defineRecords({
  table: 'sharewick_funding_rounds',
  key: 'sharewick-rounds',
  scope: 'company_id',
  order: [
    ['round_date', 'desc'],
    ['created_at', 'desc'],
  ],
  messages: {
    added: 'Round added',
    updated: 'Round updated',
    removed: 'Round removed',
    archived: 'Round archived',
    restored: 'Round restored',
  },
})

const writes = {
  addRound: roundRecords.add,
  updateRound: roundRecords.update,
  deleteRound: roundRecords.remove,
  archiveRound: roundRecords.archive,
  restoreRound: roundRecords.restore,
}

export function useRounds(companyId: string | null | undefined) {
  const { rows: rounds, ...list } = roundRecords.useList(companyId)
  return { rounds, ...list, ...writes }
}
