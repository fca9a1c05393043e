import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type BoardSeat = Row<'sharewick_board_seats'>

const boardSeatRecords = defineRecords({
  table: 'sharewick_board_seats',
  key: 'sharewick-board-seats',
  scope: 'company_id',
  order: [['created_at', 'asc']],
  messages: { added: 'Board seat added', removed: 'Board seat removed' },
})

export function useBoardSeats(companyId: string | null | undefined) {
  const { rows: seats, ...list } = boardSeatRecords.useList(companyId)
  return {
    seats,
    ...list,
    addSeat: boardSeatRecords.add,
    updateSeat: boardSeatRecords.update,
    deleteSeat: boardSeatRecords.remove,
  }
}
