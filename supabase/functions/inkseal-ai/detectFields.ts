import { z } from 'zod'
import { fieldTypes } from '#lib/signing/fieldTypes.ts'
import { askModel } from '../_shared/ai/askModel.ts'
import type { Payer } from '../_shared/ai/spend.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { Refusal } from '../_shared/reply.ts'

const suggestions = z.object({
  document_type: z.string(),
  confidence: z.number().min(0).max(100),
  fields: z.array(
    z.object({
      type: z.enum(Object.keys(fieldTypes) as [string, ...string[]]),
      page: z.number().int().min(1),
      signer_index: z.number().int().min(0),
      x: z.number(),
      y: z.number(),
      label: z.string().nullish().describe('A caption of a few words'),
      reason: z.string().nullish().describe('What in the text asks for it'),
      required: z.boolean().nullish(),
    }),
  ),
})

const task = `Someone prepares a document for electronic signature. Propose every field that its signers have to fill in: signatures, initials, dates of signing, names, titles and blanks in the text.
Each line of the document begins with the place of its text as "x,y", counted from the top left of a sheet that is 612 wide and 792 high. Give each field's upper left corner in the same units, so that it lies on its line or blank and covers no text. A signature is 200 by 50, other fields are about 24 high.
"signer_index" counts the signers from 0, in the order given. "confidence" is in percent.`

/** Where a model would place the fields of a file, from its real text. */
export async function detectFields(
  host: FunctionHost,
  file: Uint8Array,
  signerNames: readonly string[],
  asked: { payer: Payer; signal: AbortSignal },
) {
  const { pageLines } = await import('./pageLines.ts')
  const { pageCount, text, skipped } = await pageLines(file).catch(() => {
    throw new Refusal(422, 'unreadable_file', 'This PDF can’t be read. Is it locked or damaged?')
  })
  if (!/\d,\d+ /.test(text)) {
    throw new Refusal(422, 'unreadable_file', 'This PDF holds no text to go by, only pictures.')
  }
  const named = signerNames.map((name, i) => `${i}: ${name}`).join('\n') || '0: the signer'
  const found = await askModel(host, {
    ...asked,
    task,
    input: [`Signers\n${named}`, `The document has ${pageCount} pages.`, text],
    answer: suggestions,
  })
  const signers = new Set(found.fields.map((field) => field.signer_index))
  return {
    ...found,
    signer_count: signers.size,
    unread: skipped && `Pages ${skipped.from} to ${skipped.to} were not looked at.`,
  }
}
