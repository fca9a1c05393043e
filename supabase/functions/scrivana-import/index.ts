import { withVariables } from '#lib/richText/splitTexts.ts'
import type { FunctionHandler } from '../_shared/host.ts'
import { Refusal } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'
import { readWord } from './readWord.ts'

const largest = 10 * 1024 * 1024

/** A Word file as a document of the editor, with a warning for each kind of thing that it lost. */
const importDocument: FunctionHandler = async (request, host) => {
  await caller(request, host)
  const form = await request.formData().catch(() => undefined)
  const file = form?.get('file')
  if (!(file instanceof File)) {
    throw new Refusal(400, 'invalid_request', 'The request holds no file.')
  }
  if (file.size > largest) throw new Refusal(413, 'too_large', 'File must be under 10MB')
  const read = await readWord(new Uint8Array(await file.arrayBuffer()))
  // Placeholders that were written for other programs are filled in here, too.
  return Response.json({ ...read, content: withVariables(read.content) })
}

export default importDocument
