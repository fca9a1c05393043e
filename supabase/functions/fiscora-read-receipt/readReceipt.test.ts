import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestCompany, type TestCompany } from '../../../tests/ground/financeCompany.ts'
import { openModelServer } from '../../../tests/ground/modelServer.ts'

/** As a model answered for a photographed receipt: figures as they are printed, and much left out. */
const recorded = {
  vendor: 'Trattoria Luna',
  date: '2026-12-30',
  amount: '84,50',
  tax_amount: 7.68,
  currency: null,
  line_items: [{ description: 'Tagliatelle', quantity: 2, amount: 38 }],
  confidence: 0.93,
}
let c: TestCompany
let model: Awaited<ReturnType<typeof openModelServer>>

beforeAll(async () => {
  model = await openModelServer({ 'receipt.jpg': { text: JSON.stringify(recorded) } })
  c = await openTestCompany('USD', { AI_BASE_URL: model.url, AI_MODEL: 'small' })
})
afterAll(async () => {
  model.close()
  await c.backend.close()
})

it('reads a photo for whoever may hand it in, as long as the company wants that', async () => {
  const read = async ({ client } = c.owner) => {
    const body = {
      companyId: c.companyId,
      fileBase64: 'AAAA',
      mimeType: 'image/jpeg',
      fileName: 'receipt.jpg',
    }
    const { data, error } = await client.functions.invoke('fiscora-read-receipt', { body })
    return error ? error.context.status : data
  }
  expect(await read()).toEqual(recorded)
  expect(await read(await c.backend.user('stranger'))).toBe(403)
  await c.call('ledgra_merge_settings', {
    p_company_id: c.companyId,
    p_patch: { ai: { enabled: true, surfaces: { receipt_ocr: false } } },
  })
  expect(await read()).toBe(403)
  expect(model.asked).toHaveLength(1)
})
