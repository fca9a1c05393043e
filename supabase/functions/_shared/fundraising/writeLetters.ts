import type { Json } from '#lib/database.generated.ts'
import {
  companyIn,
  fillLetter,
  type LetterValues,
  letterProblem,
} from '#lib/fundraising/letters.ts'
import { readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { authorOf, noMailServer, writeMail } from '../mail/writeMail.ts'
import { Refusal } from '../reply.ts'

interface Written {
  workspaceId: string
  authorId: string
  investorIds: readonly string[]
  subject: string
  text: string
  /** One letter to many, kept among the round's updates. */
  isUpdate?: boolean
  /** No person wrote it for this reader, who can ask for no more. */
  isSeries?: boolean
  /** Gives {{link}}, by which each opens the data room. */
  hasRoom?: boolean
}

interface Sent {
  sent: number
  left_out: string[]
  update_id: string | null
}

/** Writes to each investor in their author's name, all of them or none. */
export async function writeLetters(host: FunctionHost, written: Written): Promise<Sent> {
  const { workspaceId, authorId, investorIds, subject, text, isUpdate, isSeries } = written
  if (!host.env('SMTP_HOST')) throw new Refusal(503, 'not_set_up', noMailServer)
  const author = await authorOf(host, authorId)
  if (!author) throw new Refusal(422, 'invalid', 'Your account has no e-mail address.')
  const db = asService(host)
  const investors = dataOf(
    await db
      .from('capitra_investors')
      .select('id, name, firm, round_id')
      .eq('workspace_id', workspaceId)
      .is('deleted_at', null)
      .in('id', [...investorIds]),
  )
  const roundId = investors?.[0]?.round_id
  if (!investors || !roundId) {
    throw new Refusal(404, 'not_found', 'These investors are no longer there.')
  }
  const round = dataOf(
    await db.from('capitra_rounds').select('name, type, details').eq('id', roundId).single(),
  )
  const workspace = dataOf(
    await db.from('workspaces').select('name, is_named').eq('id', workspaceId).single(),
  )
  const facts = readObject(round.details)
  const values: LetterValues = {
    company: companyIn(facts, workspace),
    tagline: readText(facts.tagline, ''),
    round: round.type || round.name,
    sender: author.name,
  }
  const hasRoom = written.hasRoom || /\{\{\s*link\s*\}\}/.test(text)
  const letters = await Promise.all(
    investors.map(async (investor) => {
      const link = hasRoom && (await roomLink(host, investor.id, authorId))
      const fill = (words: string) =>
        fillLetter(
          words,
          { name: investor.name, firm: investor.firm ?? undefined },
          {
            ...values,
            ...(link && { link }),
          },
        )
      const own = { subject: fill(subject), text: fill(text) }
      const problem = letterProblem(`${own.subject}\n${own.text}`)
      if (problem) throw new Refusal(422, 'invalid', problem)
      return {
        investor_id: investor.id,
        text: own.text,
        mail: writeMail(host, author, { ...own, isSeries }),
      }
    }),
  )
  const { data, error } = await db.rpc('capitra_send_letters', {
    p_workspace_id: workspaceId,
    p_author_id: authorId,
    p_letters: letters as unknown as Json,
    ...(isUpdate && { p_update: { subject, text } }),
  })
  if (error) {
    const status = Number(/^PT(\d{3})$/.exec(error.code)?.[1])
    if (!status) throw error
    throw new Refusal(status, status === 429 ? 'throttled' : 'invalid', error.message)
  }
  return data as unknown as Sent
}

export async function roomLink(host: FunctionHost, investorId: string, authorId: string) {
  const token = dataOf(
    await asService(host).rpc('capitra_room_link', {
      p_investor_id: investorId,
      p_author_id: authorId,
    }),
  )
  return `${requiredEnv(host, 'PAGE_URL')}/room/${token}`
}
