import { z } from 'zod'
import { isObject, readList, readObject, readText } from '#lib/read.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { objectStoreOf } from '../_shared/files/objectStoreOf.ts'
import { presign } from '../_shared/files/presign.ts'
import { isFileOf, storedPath } from '../_shared/files/storedPath.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'

export const body = z.object({ slug: z.string().max(1000) })

const lifetime = 6 * 3600

/** A board for whoever has its link: what is drawn, and of the pictures those in its own folder. */
export default openToOutsiders(async (request, host) => {
  const { slug } = await readBody(request, body)
  const found = dataOf(await asService(host).rpc('slatewell_shown_board', { p_slug: slug }))
  if (!found) throw new Refusal(404, 'not_found', 'This board is no longer shown.')
  const { id, workspace_id, elements, ...board } = readObject(found)
  const workspaceId = readText(workspace_id, '')
  const folder = `${workspaceId}/slatewell/images/${readText(id, '')}/`
  const store = objectStoreOf(host)
  const sign = (address: unknown) => {
    const path = storedPath(readText(address, ''))
    if (!path) return address
    // An element can name any file, also one that whoever drew it may not open.
    return isFileOf(workspaceId, path) && path.startsWith(folder)
      ? presign(store, { method: 'GET', path, expiresIn: lifetime })
      : ''
  }
  return reply({
    ...board,
    elements: readList(elements).map((element) => {
      const { content, ...rest } = readObject(element)
      if (!isObject(content)) return rest
      const pictures = Object.fromEntries(
        ['src', 'imageUrl'].filter((key) => key in content).map((key) => [key, sign(content[key])]),
      )
      return { ...rest, content: { ...content, ...pictures } }
    }),
  })
})
