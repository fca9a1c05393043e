import { openJsonServer } from './jsonServer.ts'

/** A Pipedrive with so many deals, in three currencies, two in five of them won in the first months of 2026. */
export async function openPipedriveServer(dealCount: number, pageSize = 500) {
  const deals = Array.from({ length: dealCount }, (_, index) => {
    const id = index + 1
    const status = ['open', 'won', 'lost', 'won', 'open'][index % 5]
    const month = String((index % 6) + 1).padStart(2, '0')
    return {
      id,
      title: `Deal ${id}`,
      value: 100 + id + 0.25,
      currency: ['EUR', 'USD', 'CHF'][index % 3],
      status,
      stage_id: (index % 2) + 11,
      pipeline_id: 1,
      person_id: { value: (index % 10) + 1, name: `Person ${(index % 10) + 1}` },
      org_name: `Company ${index % 7}`,
      user_id: { id: 5, email: 'ann@example.com' },
      add_time: '2025-11-03 10:00:00',
      expected_close_date: '2026-07-31',
      won_time: status === 'won' ? `2026-${month}-28 22:30:00` : null,
      lost_time: status === 'lost' ? `2026-${month}-15 08:00:00` : null,
      lost_reason: status === 'lost' ? 'Price' : null,
    }
  })
  const lists: Record<string, object[]> = {
    pipelines: [{ id: 1, name: 'Big customers', order_nr: 0 }],
    stages: [
      { id: 11, name: 'First call', pipeline_id: 1, order_nr: 1 },
      { id: 12, name: 'Offer', pipeline_id: 1, order_nr: 2 },
    ],
    persons: Array.from({ length: 10 }, (_, index) => ({
      id: index + 1,
      name: `Person ${index + 1}`,
      email: [{ value: `p${index + 1}@customer.example`, primary: true }],
      org_name: `Company ${index % 7}`,
    })),
    deals,
    activities: deals.slice(0, 20).map(({ id }) => ({
      id,
      deal_id: id,
      type: 'call',
      subject: `Call about ${id}`,
      due_date: '2026-02-03',
      due_time: '09:30',
      done: true,
    })),
    notes: [
      { id: 1, deal_id: 1, content: '<p>Wants <b>blue</b></p>', add_time: '2026-01-09 08:00:00' },
    ],
  }
  const state = { deals, refusesFrom: Number.POSITIVE_INFINITY }
  const server = await openJsonServer(({ path, query, headers }) => {
    if (headers['x-api-token'] !== 'the token') throw 401
    const list = path.replace('/v1/', '')
    if (list === 'users/me') return { data: { company_name: 'Northwind' } }
    if (list === 'deals/summary') return { data: { total_count: dealCount } }
    const start = Number(query.get('start'))
    if (list === 'deals' && start >= state.refusesFrom) throw 403
    const rows = lists[list]
    if (!rows) throw 404
    const next_start = start + pageSize
    return {
      data: rows.slice(start, next_start),
      additional_data: {
        pagination: { more_items_in_collection: next_start < rows.length, next_start },
      },
    }
  })
  return Object.assign(state, server)
}
