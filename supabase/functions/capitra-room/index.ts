/*
 * Shows an investor the data room behind their link and hands out its documents. A POST may first
 * ask for a document and then gets the room as it stands. A GET opens one document: the database
 * decides whether this link may have it and is told if it was viewed or downloaded. Plain files
 * come straight from the store by a short-lived address, while those with a watermark pass through
 * here.
 */
import { z } from 'zod'
import { mostMarkedMB, type RoomPage } from '#lib/fundraising/room.ts'
import { asService } from '../_shared/clients.ts'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { objectStoreOf } from '../_shared/files/objectStoreOf.ts'
import { presign } from '../_shared/files/presign.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { openLink } from '../_shared/outside/links.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { addWatermarks } from '../_shared/signing/addWatermarks.ts'

const token = z.string().max(100)

/**
 * The shape with "ask" has to come first. An object schema drops keys that it doesn't know, so the
 * plain one would match every such request and lose the question.
 */
export const body = z.union([z.object({ token, ask: z.uuid() }), z.object({ token })])

/** As long as a browser needs to begin: the link may end in the next minute. */
const life = 60

/**
 * The data room for the investor whose link it is: what is meant for them, and each file by an address of this function,
 * which looks at the link again every time.
 */
export default openToOutsiders(async (request, host) => {
  // A GET has its token in the address and no body to read, so it has to branch off before
  // readBody.
  if (request.method === 'GET') return openDocument(request, host)
  const asked = await readBody(request, body)
  const link = await openLink(host, 'capitra', asked.token)
  const db = asService(host)
  if ('ask' in asked) {
    dataOf(
      await db.rpc('capitra_ask_for_document', { p_link_id: link.id, p_document_id: asked.ask }),
    )
  }
  const { data, error } = await db.rpc('capitra_open_room', { p_link_id: link.id })
  if (error) throw databaseRefusal(error)
  return reply(data as unknown as RoomPage)
})

async function openDocument(request: Request, host: FunctionHost): Promise<Response> {
  const query = new URL(request.url).searchParams
  const link = await openLink(host, 'capitra', query.get('token') ?? '')
  // A missing or malformed id doesn't throw here. It skips the database and ends in the same 404
  // as a document that isn't meant for this link.
  const document = z.uuid().safeParse(query.get('document'))
  // The mere presence of the word counts, so "save=0" is a download too.
  const isSaved = query.has('save')
  const found =
    document.success &&
    (dataOf(
      await asService(host).rpc('capitra_open_document', {
        p_link_id: link.id,
        p_document_id: document.data,
        p_action: isSaved ? 'downloaded' : 'viewed',
      }),
    ) as {
      path: string
      file_name: string
      access: string
      reader: string
      email: string | null
    } | null)
  if (!found) throw new Refusal(404, 'not_found', 'This document isn’t here for you.')
  const { path, file_name: fileName, access, reader, email } = found
  const url = presign(objectStoreOf(host), { method: 'GET', path, expiresIn: life, fileName })
  // The address of the store gives the file as it is. For a watermarked document it must therefore
  // stay on the server, and only the marked copy goes out.
  if (access !== 'watermarked')
    return new Response(null, { status: 302, headers: { location: url } })

  const stored = await host.fetch(url)
  // The size is taken from the header, before the whole file is read into memory for marking.
  const isTooLarge = Number(stored.headers.get('content-length') ?? 0) > mostMarkedMB * 1024 * 1024
  if (!stored.ok || isTooLarge) {
    throw new Refusal(
      502,
      'unavailable',
      'This document can’t be opened now. Please tell its sender.',
    )
  }
  // Without an email the mark is the reader alone, with no dot left hanging.
  const text = [reader, email].filter(Boolean).join(' · ')
  const marked = await addWatermarks(new Uint8Array(await stored.arrayBuffer()), [
    { text, opacity: 0.16, rotation: -35, font_size: 26, color: '#6b7280', position: 'tiled' },
  ])
  // Headers can't carry every letter, so the name is percent-encoded as UTF-8: "Höhe.pdf" goes out
  // as "H%C3%B6he.pdf".
  return new Response(marked as BodyInit, {
    headers: {
      'content-type': 'application/pdf',
      'content-disposition': `inline; filename*=UTF-8''${encodeURIComponent(fileName)}`,
    },
  })
}
