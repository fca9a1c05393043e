import { z } from 'zod'
import type { SharedPage } from '#lib/richText/sharedPage.ts'
import { openSharedPage } from '../_shared/notes/sharedPage.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { readSharedTables } from './sharedTables.ts'

export const body = z.object({ token: z.string().min(1).max(200) })

/** A page for whoever has its link: its text and the tables on it, and nothing of any other page. */
export default openToOutsiders(async (request, host) => {
  const { token } = await readBody(request, body)
  const page = await openSharedPage(host, token)
  const answer: SharedPage = {
    title: page.title,
    icon: page.icon,
    description: page.description,
    coverUrl: page.cover_url,
    document: page.document,
    tables: await readSharedTables(host, page),
    updatedAt: page.updated_at,
  }
  return reply(answer)
})
