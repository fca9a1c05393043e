import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { objectStoreOf } from '../_shared/files/objectStoreOf.ts'
import { presign } from '../_shared/files/presign.ts'
import { filesOn, iconsOn } from '../_shared/notes/filesOn.ts'
import { openSharedPage } from '../_shared/notes/sharedPage.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'

/** How long an address works: until the file is loaded. */
const life = 300

export const body = z.object({
  token: z.string().min(1).max(200),
  keys: z.array(z.string().max(1000)).max(5000),
  expiresIn: z.number().positive().max(life).default(life),
})

/** Signs addresses of the files that a shared page shows, for whoever has its link. */
export default openToOutsiders(async (request, host) => {
  const { token, keys, expiresIn } = await readBody(request, body)
  const page = await openSharedPage(host, token)
  const held = dataOf(await asService(host).rpc('files_of_page', { p_page_id: page.id }))
  // The document says what is shown now, and the database which of it the writer could show.
  const shown = filesOn(page.document, page.workspace_id)
  const icons = iconsOn(page, page.workspace_id)
  const files = new Set([...icons, ...held.filter((path) => shown.has(path))])
  const store = objectStoreOf(host)
  const items = keys.map((key) =>
    files.has(key)
      ? { key, signedUrl: presign(store, { method: 'GET', path: key, expiresIn }) }
      : { key, error: 'This file isn’t part of the page.' },
  )
  return reply({ items })
})
