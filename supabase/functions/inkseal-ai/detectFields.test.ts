import { degrees, PDFDocument } from '@cantoo/pdf-lib'
import { expect, it, vi } from 'vitest'
import { detectFields } from './detectFields.ts'

const answer = {
  document_type: 'lease',
  confidence: 90,
  fields: [{ type: 'signature', page: 2, signer_index: 1, x: 100, y: 650 }],
}

it('tells the model what stands where on the pages as they are seen', async () => {
  const pdf = await PDFDocument.create()
  pdf.addPage([595, 842]).drawText('Signature of the tenant', { x: 297.5, y: 421, size: 10 })
  // Its lower left corner is the upper left one for whoever reads it.
  const turned = pdf.addPage([842, 595])
  turned.setRotation(degrees(90))
  turned.drawText('Turned', { x: 0, y: 0, size: 10 })
  const fetch = vi.fn<typeof globalThis.fetch>(async () =>
    Response.json({ choices: [{ message: { content: JSON.stringify(answer) } }] }),
  )
  const host = {
    env: (name: string) =>
      ({
        AI_BASE_URL: 'http://model.test',
        AI_MODEL: 'small',
        SUPABASE_URL: 'http://database.test',
        SUPABASE_SERVICE_ROLE_KEY: 'key',
      })[name],
    fetch: async (input: RequestInfo | URL, init?: RequestInit) =>
      String(input).includes('/rpc/') ? Response.json({ id: 'call' }) : fetch(input, init),
    sendMail: async () => false,
    finishLater: () => {},
  }
  const found = await detectFields(host, await pdf.save(), ['Ann', 'Ben'], {
    payer: { userId: 'ann', app: 'inkseal' },
    signal: new AbortController().signal,
  })
  expect(found).toEqual({ ...answer, signer_count: 1 })
  const [, { content }] = JSON.parse(String(fetch.mock.lastCall?.[1]?.body)).messages
  expect(content).toContain('1: Ben')
  expect(content).toMatch(/Page 1\n306,38\d Signature of the tenant/)
  expect(content).toMatch(/Page 2\n0,(-9|0) Turned/)
})
