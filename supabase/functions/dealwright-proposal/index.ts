/*
 * Serves a shared proposal to somebody who holds only its token. The token opens the share, and a
 * share whose deal is deleted is refused before anything else happens. The body then decides: with
 * `document` the reply is an address for one file, with `answer` the customer's decision is
 * recorded, and with neither the proposal is shown.
 */
import { z } from 'zod'
import { readList, readObject, readText } from '#lib/read.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { objectStoreOf } from '../_shared/files/objectStoreOf.ts'
import { presign } from '../_shared/files/presign.ts'
import { countTry, type OutsideLink, openLink } from '../_shared/outside/links.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'

export const body = z.object({
  token: z.string().min(1).max(200),
  answer: z
    .object({
      approves: z.boolean(),
      name: z.string().trim().min(1).max(200),
      reason: z.string().max(2000).default(''),
    })
    .optional(),
  /** One of the files that the proposal names. */
  document: z.uuid().optional(),
})

interface Share extends OutsideLink {
  workspace_id: string
  deal_id: string
  settings: unknown
  deal_snapshot: unknown
}

/**
 * Used both for a deleted deal and for a share that the database doesn't open, so the visitor
 * can't tell the two apart.
 */
const noProposal = () =>
  new Refusal(404, 'not_found', 'This link doesn’t work. Ask whoever sent it for a new one.')

/** A proposal for whoever has its link: what its sender ticked, its files, and the customer's answer. */
export default openToOutsiders(async (request, host) => {
  const { token, answer, document } = await readBody(request, body)
  const share = await openLink<Share>(host, 'proposal', token)
  const db = asService(host)
  const { deleted_at } = dataOf(
    await db.from('dealwright_deals').select('deleted_at').eq('id', share.deal_id).single(),
  )
  // An answer would go for good along with its deal.
  if (deleted_at) throw noProposal()

  // Comes first, so a request with both a document and an answer gets the file and records no
  // answer.
  if (document) {
    // The id from the request only picks an entry of the share's snapshot. The path is built from
    // the stored key and the share's workspace, never from what the visitor sent.
    const file = readList(readObject(share.deal_snapshot).documents)
      .map(readObject)
      .find(({ id }) => id === document)
    // Only a real `true` shows files: a missing setting or the text "true" does not.
    if (!file || readObject(share.settings).showDocuments !== true) {
      throw new Refusal(404, 'not_found', 'This file is no longer part of the proposal.')
    }
    const path = `${share.workspace_id}/dealwright/${readText(file.key, '')}`
    return reply({
      url: presign(objectStoreOf(host), { method: 'GET', path, expiresIn: 300 }),
    })
  }

  if (answer) {
    // Counted before the answer is tried, so attempts that end in a conflict count too.
    await countTry(host, share, 'answer')
    const answered = dataOf(
      await db.rpc('dealwright_answer_share', {
        p_share_id: share.id,
        p_name: answer.name,
        p_approves: answer.approves,
        p_reason: answer.reason,
      }),
    )
    if (!answered) {
      throw new Refusal(409, 'conflict', 'This proposal has been answered already.')
    }
    return reply({ proposal: answered })
  }

  const shown = dataOf(await db.rpc('dealwright_open_share', { p_share_id: share.id }))
  if (!shown) throw noProposal()
  return reply({ proposal: shown })
})
