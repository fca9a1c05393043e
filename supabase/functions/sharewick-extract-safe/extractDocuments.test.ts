import { serve } from '@hono/node-server'
import { jsPDF } from 'jspdf'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let companyId: string
let model: ReturnType<typeof serve>
/** What the model says, one answer after the other. */
let answers: object[] = []
/** What happens when it is asked. */
let onAsked = () => {}

beforeAll(async () => {
  const port = await new Promise<number>((listening) => {
    const fetch = () => {
      onAsked()
      return Response.json({ choices: [{ message: { content: JSON.stringify(answers.shift()) } }] })
    }
    model = serve({ fetch, port: 0, hostname: '127.0.0.1' }, (info) => listening(info.port))
  })
  backend = await openTestBackend({ AI_BASE_URL: `http://127.0.0.1:${port}`, AI_MODEL: 'small' })
  ann = await backend.user('ann')
  companyId = await backend.company(ann, await backend.workspace(ann))
})
afterAll(async () => {
  model.close()
  await backend.close()
})

const ask = async (name: string, body: object) => {
  const { data, error } = await ann.client.functions.invoke(name, {
    body: { companyId, ...body },
  })
  expect(error).toBeNull()
  return data
}

it('keeps the quotations that stand in the document, with their page, and doubts the others', async () => {
  const pdf = new jsPDF()
  pdf.text('SAFE of Northwind Robotics, Inc.', 10, 10)
  pdf.addPage()
  pdf.text('The Investor, “Harbor Ventures”,', 10, 10)
  pdf.text('pays $500,000.', 10, 20)
  const fileBase64 = Buffer.from(pdf.output('arraybuffer')).toString('base64')
  const file = { shape: 'file', fileBase64, mimeType: 'application/pdf', fileName: 'safe.pdf' }

  answers = [
    {
      instruments: [
        {
          investor_name: 'Harbor Ventures',
          investment_amount: 500_000,
          valuation_cap: 8_000_000,
          field_confidence: {
            investor_name: 'high',
            valuation_cap: 'high',
            discount_percent: 'high',
          },
          field_sources: {
            investor_name: { snippet: 'the investor, "Harbor Ventures"', page: 7 },
            investment_amount: { snippet: 'The Investor … pays $500,000' },
            valuation_cap: { snippet: 'a valuation cap of $8,000,000' },
          },
        },
      ],
    },
  ]
  const { instruments, debug } = await ask('sharewick-extract-safe', file)
  expect(instruments[0]).toMatchObject({
    field_confidence: { investor_name: 'high', valuation_cap: 'low', discount_percent: 'low' },
    field_sources: { investor_name: { page: 2 }, investment_amount: { page: 2 } },
  })
  expect(instruments[0].field_sources.valuation_cap).toBeUndefined()
  expect(debug).toMatchObject({
    model: 'small',
    instrument_count: 1,
    cleaned_text_truncated: false,
  })
})

it('asks no further once nobody waits for the answer', async () => {
  const leaving = new AbortController()
  let count = 0
  onAsked = () => {
    count += 1
    leaving.abort()
  }
  answers = [{ doc_kind: 'funding_round', doc_kind_confidence: 'high' }, { records: [] }]
  const body = { companyId, shape: 'text', text: 'Series A', mimeType: '', fileName: 'a.txt' }
  const asked = ann.client.functions.invoke('sharewick-extract-document', {
    body,
    signal: leaving.signal,
  })
  expect((await asked).error).not.toBeNull()
  const calls = async () => (await ann.client.from('ai_calls').select('status')).data
  await expect.poll(calls).toContainEqual({ status: 'cancelled' })
  expect(count).toBe(1)
  onAsked = () => {}
})

it('leaves SAFEs to their own reader, and reads the records of other documents', async () => {
  const text = { shape: 'text', text: 'Series A of 5,000,000', mimeType: '', fileName: 'a.txt' }
  answers = [{ doc_kind: 'safe_or_note', doc_kind_confidence: 'high' }]
  expect(await ask('sharewick-extract-document', text)).not.toHaveProperty('records')

  answers = [
    { doc_kind: 'funding_round', doc_kind_confidence: 'medium' },
    { records: [{ round_name: 'Series A', raised_amount: 5_000_000 }] },
  ]
  expect(
    await ask('sharewick-extract-document', { ...text, text: 'x'.repeat(200_001) }),
  ).toMatchObject({
    doc_kind: 'funding_round',
    records: [{ round_name: 'Series A' }],
    warning: 'document_cut',
  })
})
