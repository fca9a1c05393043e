import type { RegisterRecords } from '#core/registers/register.ts'

/** The same records, of which a list shows those of one practice area. An empty one stands for all. */
export const inArea = <Row>(
  records: RegisterRecords<Row>,
  areaOf: (row: Row) => string,
  area: string,
): RegisterRecords<Row> => ({
  ...records,
  useList(scopeId) {
    const list = records.useList(scopeId)
    if (!area) return list
    const own = (rows: Row[] | undefined) => rows?.filter((row) => areaOf(row) === area)
    const { query } = list
    return { ...list, rows: own(list.rows) ?? [], query: { ...query, data: own(query.data) } }
  },
})
