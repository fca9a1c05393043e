import { z } from 'zod'
import { localToday } from '#lib/day.ts'
import { noticesFor } from '#lib/equity/personEquity.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { type EquityLink, personRows } from '../_shared/equity/personRows.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { visitor } from '../_shared/outside/visitor.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'

export const body = z.object({ id: z.string().min(1).max(200) })

/** What a holder should not miss, and the marks of what was read or put away. */
export default openToOutsiders(async (request, host) => {
  const link = await visitor<EquityLink>(request, host, 'equity')
  const marks = asService(host).from('sharewick_portal_marks')
  const person = { company_id: link.company_id, email: link.proved_email }
  const notices = noticesFor(await personRows(host, link), localToday())

  const action = new URL(request.url).searchParams.get('action')
  if (action === 'dismiss' || action === 'mark_read') {
    const { id } = await readBody(request, body)
    // Nobody fills the table with marks on what doesn't exist.
    if (notices.some((notice) => notice.id === id)) {
      const mark = { ...person, notice_id: id, is_dismissed: action === 'dismiss' }
      // What was put away stays so when it is read once more.
      dataOf(
        await marks.upsert(mark, {
          onConflict: 'company_id,email,notice_id',
          ignoreDuplicates: action === 'mark_read',
        }),
      )
    }
    return reply({})
  }

  const data = dataOf(await marks.select('notice_id, is_dismissed').match(person))
  const marked = new Map(data.map((mark) => [mark.notice_id, mark.is_dismissed]))
  return reply({
    notifications: notices
      .filter(({ id }) => !marked.get(id))
      .map((notice) => ({ ...notice, is_read: marked.has(notice.id) })),
  })
})
