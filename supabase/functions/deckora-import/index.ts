/*
 * Reads an uploaded PowerPoint file into slides for a known caller. A missing file, one that is
 * too large and one that can't be read each get a refusal with a status of its own.
 */
import { z } from 'zod'
import { readPptx } from '#lib/slides/readPptx.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

const largest = 100 * 1024 * 1024

/** With the PowerPoint file as "file". */
export const body = z.instanceof(FormData)

/** A PowerPoint file as slides, with the pictures named that it holds. */
export default async function importDeck(request: Request, host: FunctionHost) {
  await caller(request, host)
  // A body that is no form makes formData reject. The catch turns that into undefined, safeParse
  // then yields no data, and the check below answers 400, as it does where "file" is missing or
  // plain text.
  const form = body.safeParse(await request.formData().catch(() => undefined)).data
  const file = form?.get('file')
  if (!(file instanceof File)) {
    throw new Refusal(400, 'invalid_request', 'The request holds no file.')
  }
  if (file.size > largest) throw new Refusal(413, 'too_large', 'The file must be under 100 MB.')
  const bytes = new Uint8Array(await file.arrayBuffer())
  try {
    return reply(readPptx(bytes))
  } catch (error) {
    throw new Refusal(422, 'unreadable_file', (error as Error).message)
  }
}
