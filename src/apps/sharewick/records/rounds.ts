import { type Row, supabase } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import { shownList, useShownList } from './shownList.ts'

export type FundingRound = Row<'sharewick_funding_rounds'>

const table = defineRecords({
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

export const roundRecords = {
  ...table,
  list: shownList<FundingRound>({
    key: table.key,
    tables: ['sharewick_funding_rounds', 'sharewick_transactions'],
    read: (p_company_id) =>
      supabase
        .rpc('sharewick_rounds', { p_company_id })
        .order('round_date', { ascending: false })
        .order('created_at', { ascending: false }),
  }),
}

const writes = {
  addRound: roundRecords.add,
  updateRound: roundRecords.update,
  deleteRound: roundRecords.remove,
  archiveRound: roundRecords.archive,
  restoreRound: roundRecords.restore,
}

export function useRounds(companyId: string | null | undefined) {
  const { rows: rounds, ...list } = useShownList(roundRecords.list(companyId))
  return { rounds, ...list, ...writes }
}
