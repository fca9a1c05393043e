import { z } from 'zod'
import { withVariables } from '#lib/richText/splitTexts.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'
import { readWord } from './readWord.ts'

const largest = 10 * 1024 * 1024

/** With the document as "file". */
export const body = z.instanceof(FormData)

/** A Word file as a document of the editor, with a warning for each kind of thing that it lost. */
export default async function importDocument(request: Request, host: FunctionHost) {
  await caller(request, host)
  const form = body.safeParse(await request.formData().catch(() => undefined)).data
  const file = form?.get('file')
  if (!(file instanceof File)) {
    throw new Refusal(400, 'invalid_request', 'The request holds no file.')
  }
  if (file.size > largest) throw new Refusal(413, 'too_large', 'File must be under 10MB')
  const read = await readWord(new Uint8Array(await file.arrayBuffer()))
  // Placeholders that were written for other programs are filled in here, too.
  return reply({ ...read, content: withVariables(read.content) })
}
