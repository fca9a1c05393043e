import { z } from 'zod'
import { readFinanceSettings } from '#lib/ledger/financeSettings.ts'
import { fileBody } from '../_shared/ai/askedDocument.ts'
import { askModel } from '../_shared/ai/askModel.ts'
import { readDocument } from '../_shared/ai/readDocument.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { requireFinance } from '../_shared/finance/requireFinance.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = fileBody.extend({ companyId: z.uuid() })

const figure = z.union([z.number(), z.string()]).nullish()

/** Loose, since the page cleans the fields and people correct them. */
const receipt = z.object({
  vendor: z.string().nullish().describe('The shop or company that was paid'),
  date: z.string().nullish().describe('Of the purchase, as yyyy-mm-dd'),
  amount: figure.describe('The total that was paid, tax included'),
  tax_amount: figure.describe('The tax within the total'),
  currency: z.string().nullish().describe('Its ISO code. Null where the receipt does not say'),
  category: z
    .string()
    .nullish()
    .describe('What it was for, in a word or two: travel, fuel, meals, software, office supplies'),
  description: z.string().nullish().describe('What was bought, in up to eight words'),
  payment_method: z.string().nullish(),
  line_items: z
    .array(
      z.object({
        description: z.string().nullish(),
        quantity: figure,
        unit_price: figure,
        amount: figure,
      }),
    )
    .nullish(),
  confidence: figure.describe('How sure you are of date and total, from 0 to 1'),
})

/** Reads a photographed or saved receipt, for whoever is about to hand it in. */
export default async function readReceipt(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { companyId, fileBase64, mimeType, fileName } = await readBody(request, body)
  await requireFinance(person.db, companyId, 'expenses.edit')
  const company = dataOf(
    await person.db
      .from('ledgra_companies')
      .select('workspace_id, settings')
      .eq('id', companyId)
      .single(),
  )
  const ai = readFinanceSettings(company.settings, 'ai')
  if (!ai.enabled || !ai.surfaces.receipt_ocr) {
    throw new Refusal(403, 'switched_off', 'The company has switched off the reading of receipts.')
  }
  return reply(
    await askModel(host, {
      payer: { userId: person.user.id, app: 'fiscora', workspaceId: company.workspace_id },
      task: 'Read this receipt. Give only what it says, and null for what it does not.',
      input: [`File: ${fileName}`, ...(await readDocument(fileBase64, mimeType))],
      answer: receipt,
      timeLimit: 60_000,
      signal: request.signal,
    }),
  )
}
